/**
 * Reads a .docx file into blocks for the document view. A huge or hostile file gives a shortened
 * document with `cut` set, never unbounded work.
 */
import { type OfficePackage, open } from '#/preview/readers/office/officePackage';
import { type PartPaths, partPaths } from '#/preview/readers/office/partPaths';
import { accentPalette, themeColors } from '#/preview/readers/office/theme';
import { pictures } from '#/preview/readers/pictures/pictures';
import type { DocBlock, DocZone, WordDocument } from './blocks';
import { documentText } from './documentText';
import { noteBlocks } from './notes';
import { sizeRuns } from './relativeSizes';
import { scanPart } from './scan/scanPart';
import { addTopLevel, type DocumentState } from './scan/state';
import { listMarks } from './styles/listMarks';
import { readNumbering } from './styles/readNumbering';
import { readStyles } from './styles/readStyles';
import { readTableStyles } from './styles/tableStyles';

const USUAL_MAIN_PART = 'word/document.xml';
/** The name of the first element, without its prefix. */
const ROOT = /<(?:[\w.-]+:)?([\w.-]+)/;

/** Null when the bytes are not a readable document. */
export function readDocument(bytes: Uint8Array): WordDocument | null {
  const office = open(bytes);
  if (!office) return null;
  const parts = partPaths(office, USUAL_MAIN_PART);
  const main = office(parts.main);
  // The main part of a workbook or a presentation has another root.
  if (!main || ROOT.exec(main.xml)?.[1] !== 'document') return null;
  const doc = createDocumentState(office, parts);
  const body = scanPart(doc, { path: parts.main, xml: main.xml, isZone: false });
  if (!body) return null;
  // Scanning the body has filled `noteRefs` and `zoneRefs`, so notes, headers and footers can only
  // follow it. The note blocks count against the same block limit as the body. If they reach it,
  // `doc.isStopped` is set and `readZones` opens no part.
  if (!doc.isStopped) for (const block of noteBlocks(doc)) addTopLevel(doc, body, block);
  const { header, footer } = readZones(doc);
  const blocks = [...zoneBlock('header', header), ...body, ...zoneBlock('footer', footer)];
  // Sizes are still in half-points up to here. The commonest one is known once all body text has
  // been counted, and the zones must already be in the list so that their runs are converted as
  // well.
  sizeRuns(blocks, doc.charsBySize);
  return { blocks, cut: main.cut || doc.cut || office.isExhausted() };
}

function createDocumentState(office: OfficePackage, parts: PartPaths): DocumentState {
  // Styles come before numbering, because the callback given to `readNumbering` looks up the `num`
  // of a style.
  const styles = readStyles(office, parts.of('styles'));
  const { lists, nums } = readNumbering(
    office,
    parts.of('numbering'),
    (styleId) => styles.resolve(styleId).num,
  );
  return {
    office,
    parts,
    styles,
    tableStyles: readTableStyles(office, parts.of('styles')),
    marks: listMarks(lists, nums),
    picture: pictures(office),
    palette: accentPalette(themeColors(office, parts.of('theme'))),
    cut: false,
    isStopped: false,
    counts: {
      text: 0,
      blocks: 0,
      runs: 0,
      cells: 0,
      cellLines: 0,
      charts: 0,
      footnote: 0,
      endnote: 0,
      comment: 0,
    },
    charsBySize: new Map(),
    styleOfBlock: new Map(),
    noteRefs: [],
    zoneRefs: [],
  };
}

/**
 * A zone without blocks gives an empty list, so that spreading it adds nothing to the document.
 */
const zoneBlock = (zone: DocZone['zone'], blocks: DocBlock[]): DocZone[] =>
  blocks.length > 0 ? [{ t: 'zone', zone, blocks }] : [];

const isBlank = (block: DocBlock) => block.t === 'p' && block.runs.length === 0 && !block.list;

/** Sections, first pages and even pages often repeat a header; each distinct one is shown once. */
function readZones(doc: DocumentState): Record<DocZone['zone'], DocBlock[]> {
  const zones = { header: [] as DocBlock[], footer: [] as DocBlock[] };
  const seen = new Set<string>();
  // The usual headers and footers go first, so they lead in the view, and a first-page or
  // even-page one with the same content is the one dropped as a repeat.
  const refs = [
    ...doc.zoneRefs.filter(({ usual }) => usual),
    ...doc.zoneRefs.filter(({ usual }) => !usual),
  ];
  for (const { zone, part: path } of refs) {
    // Once a limit has stopped the reading, each remaining reference yields no blocks and is
    // skipped below as empty.
    const part = doc.isStopped ? null : doc.office(path);
    const blocks = (part && scanPart(doc, { path, xml: part.xml, isZone: true })) ?? [];
    const text = documentText(blocks).trim();
    // The length of `src` stands for a picture, which keeps the key short. A chart has neither
    // `src` nor `what` and adds an empty string, which still counts as an image and keeps the zone
    // from being skipped as empty.
    const images = blocks.flatMap((block) =>
      block.t === 'picture' ? (block.src?.length ?? block.what ?? '') : [],
    );
    // The zone is part of the key, so a footer that repeats the header's text is still shown:
    // "header,Report" and "footer,Report" differ.
    const identity = [zone, text, ...images].join();
    if ((!text && images.length === 0) || seen.has(identity)) continue;
    seen.add(identity);
    zones[zone].push(...blocks.filter((block) => !isBlank(block)));
  }
  return zones;
}
