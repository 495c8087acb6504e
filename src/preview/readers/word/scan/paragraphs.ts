/** Opens paragraphs, and turns a finished one into blocks or into the lines of a table cell. */
import type { ElementRules } from '#/preview/readers/office/scanXml';
import { clip, definedFields } from '#/preview/readers/office/values';
import type { DocAlign, DocParagraph, DocRun } from '#/preview/readers/word/blocks';
import {
  addTabStop,
  type Indent,
  isOn,
  MAX_LIST_LEVEL,
  outlineHeading,
  type TabStop,
  valOf,
} from '#/preview/readers/word/styles/properties';
import type { StyleRecord } from '#/preview/readers/word/styles/readStyles';
import { write } from './runs';
import {
  addBlock,
  addCellLine,
  currentBlocks,
  type DocumentState,
  isFull,
  type OpenParagraph,
  type OpenTable,
  releaseHeldBack,
  type ScanState,
} from './state';
import { tabsOf } from './tabLayout';

/**
 * Bookmark names and the targets of links are both clipped to this length, so a long name still
 * matches its link.
 */
export const MAX_ANCHOR_NAME = 80;
const MAX_ANCHORS = 8;
/**
 * Deeper paragraphs are only counted in `overflow`, so that their closing tags don't end an outer
 * paragraph. Their text goes to the innermost paragraph on the stack.
 */
const MAX_OPEN_PARAGRAPHS = 40;
const MAX_HEADING = 4;
/** A longer text is too slow to lay out as one block. */
const PIECE_LENGTH = 4000;

/** What a paragraph's own properties and its style come to. */
interface Resolved {
  styleId: string;
  style: StyleRecord;
  rtl?: true;
  align?: DocAlign;
  /**
   * The stops of the style, followed by the paragraph's own.
   */
  stops: TabStop[];
  item?: ListItem;
}

interface ListItem {
  level: number;
  /**
   * Empty when the level shows no mark; the item's indent applies all the same.
   */
  mark: string;
  indent?: Indent;
}

/** The paragraph that properties belong to; those of one that is nested too deep are dropped. */
export const ownParagraph = (state: ScanState) =>
  state.overflow.paragraphs > 0 ? undefined : state.paragraphs.at(-1);

export const PARAGRAPH_OPENS: ElementRules<ScanState> = {
  p(state) {
    if (state.paragraphs.length >= MAX_OPEN_PARAGRAPHS) state.overflow.paragraphs++;
    else state.paragraphs.push({ runs: [], style: '', pictures: [] });
    // A text box lies inside a run, but the properties of its paragraphs are not the run's.
    state.inside.r = false;
    // The cached look contains the paragraph style, so it is stale as soon as another paragraph or
    // style is in force.
    state.cachedLook = undefined;
  },
  pStyle(state, attributes) {
    const paragraph = ownParagraph(state);
    if (paragraph) paragraph.style = valOf(attributes);
    state.cachedLook = undefined;
  },
  pageBreakBefore(state, attributes) {
    const paragraph = ownParagraph(state);
    if (paragraph) paragraph.newPage = isOn(attributes);
  },
  // A level that stands for no heading leaves an earlier value in place.
  outlineLvl(state, attributes) {
    const paragraph = ownParagraph(state);
    if (paragraph) paragraph.heading = outlineHeading(attributes) ?? paragraph.heading;
  },
  // The same element name defines a tab stop among the paragraph's properties and stands for a tab
  // character within a run.
  tab(state, attributes) {
    const paragraph = ownParagraph(state);
    if (state.inside.tabs && paragraph) addTabStop(paragraph, attributes);
    else if (state.inside.r) write(state, '\t');
  },
  ptab(state) {
    if (state.inside.r) write(state, '\t');
  },
  // A bookmark belongs to the paragraph open around it; one that lies between paragraphs is
  // dropped.
  bookmarkStart(state, attributes) {
    const paragraph = state.paragraphs.at(-1);
    const name = attributes.get('name');
    // "_GoBack" only remembers where the author last typed.
    if (!paragraph || !name || name === '_GoBack') return;
    paragraph.anchors ??= [];
    if (paragraph.anchors.length < MAX_ANCHORS) paragraph.anchors.push(clip(name, MAX_ANCHOR_NAME));
  },
};

export const PARAGRAPH_CLOSES: ElementRules<ScanState> = {
  p(state) {
    // The paragraphs that overflowed are the innermost ones, so they close first.
    if (state.overflow.paragraphs > 0) state.overflow.paragraphs--;
    else endParagraph(state);
  },
};

export function endParagraph(state: ScanState): void {
  // The paragraph leaves the stack before its blocks are added, because `addBlock` and `isFull`
  // tell from the stack whether an outer paragraph is still open.
  const paragraph = state.paragraphs.pop();
  state.cachedLook = undefined;
  if (!paragraph || isFull(state)) return;
  const isEmpty = paragraph.runs.length === 0 && paragraph.pictures.length === 0;
  // It must not count as a list item either.
  if (paragraph.isRemoved && isEmpty) return;
  const resolved = resolve(state.doc, paragraph);
  // Pictures follow the paragraph's alignment unless the drawing named its own. Justifying has no
  // meaning for them.
  if (resolved.align && resolved.align !== 'justify') {
    for (const picture of paragraph.pictures) picture.align ??= resolved.align;
  }
  // A text box inside a table cell ends up here too, and its paragraphs become lines of that cell.
  const table = state.tables.at(-1);
  if (table) addToCell(state, table, paragraph, resolved);
  else addAsBlocks(state, paragraph, resolved);
}

function resolve(doc: DocumentState, paragraph: OpenParagraph): Resolved {
  const styleId = paragraph.style || doc.styles.fallback;
  const style = doc.styles.resolve(styleId);
  // An explicit false in the paragraph wins over true in the style, since `??` passes over missing
  // values alone. The `||` then turns false into undefined.
  const rtl = (paragraph.bidi ?? style.bidi ?? doc.styles.base.bidi) || undefined;
  return {
    styleId,
    style,
    rtl,
    align: shownAlign(paragraph.align ?? style.align, rtl),
    stops: (style.stops ?? []).concat(paragraph.stops ?? []),
    item: nextListItem(doc, paragraph, style),
  };
}

/** Undefined stands for the left side. */
function shownAlign(align: DocAlign | 'left' = 'left', rtl = false): DocAlign | undefined {
  // In right-to-left text "left" means the side where lines start, so the two sides swap: "left"
  // or no value gives "right", and "right" gives undefined. Centred and justified text stays as it
  // is.
  if (align === 'left') return rtl ? 'right' : undefined;
  return align === 'right' && rtl ? undefined : align;
}

function nextListItem(
  { marks }: DocumentState,
  paragraph: OpenParagraph,
  style: StyleRecord,
): ListItem | undefined {
  const num = paragraph.num ?? style.num;
  // The number "0" takes a paragraph out of the list that its style would put it in: "0" in the
  // paragraph beats "3" in the style.
  if (!num || num === '0') return undefined;
  let level = paragraph.level ?? style.level;
  // Numbered headings name no level; it is the level that names their style.
  for (let at = 0; level === undefined && paragraph.style && at <= MAX_LIST_LEVEL; at++) {
    if (marks.levelOf(num, at)?.style === paragraph.style) level = at;
  }
  level ??= 0;
  return { level, mark: marks.mark(num, level), indent: marks.levelOf(num, level)?.indent };
}

function addToCell(
  state: ScanState,
  table: OpenTable,
  { runs, pictures }: OpenParagraph,
  { rtl, align, stops, item }: Resolved,
): void {
  const mark = item?.mark || undefined;
  // An empty paragraph still gives one empty line, because `piecesOf` returns one empty piece for
  // no runs. A paragraph with pictures alone gives just the picture lines, unless it has a list
  // mark to show.
  if (runs.length > 0 || mark || pictures.length === 0) {
    piecesOf(runs).forEach((piece, index) => {
      const onFirstPiece = index === 0 && { mark, tabs: tabsOf(runs, stops, 0, rtl) };
      addCellLine(state, table, definedFields({ runs: piece, align, ...onFirstPiece }));
    });
  }
  for (const picture of pictures) addCellLine(state, table, { runs: [], picture });
}

function addAsBlocks(state: ScanState, paragraph: OpenParagraph, resolved: Resolved): void {
  const { runs, pictures, newPage, broke } = paragraph;
  // A break at the very start would only add an empty page, so it needs something before it.
  if (newPage && currentBlocks(state).length > 0) addBlock(state, { t: 'break' });
  // A paragraph that held nothing but a page break becomes the break alone, without an empty
  // paragraph.
  if (runs.length > 0 || (pictures.length === 0 && !broke)) {
    for (const block of textBlocks(state, paragraph, resolved)) {
      // The next paragraph looks this up to decide on contextual spacing.
      state.doc.styleOfBlock.set(block, resolved.styleId);
      addBlock(state, block);
    }
  }
  for (const picture of pictures) addBlock(state, picture);
  if (broke) addBlock(state, { t: 'break' });
  // The outermost paragraph has ended, so the blocks of its text boxes can follow it.
  if (state.paragraphs.length === 0) releaseHeldBack(state);
}

function textBlocks(
  state: ScanState,
  paragraph: OpenParagraph,
  resolved: Resolved,
): DocParagraph[] {
  // Indents are merged field by field, and the later source wins: document defaults, style, list
  // level, paragraph. If the list level gives left 4 and first -2 and the paragraph gives left 6,
  // the result is left 6 and first -2.
  const { style, item } = resolved;
  const { base } = state.doc.styles;
  const {
    left = 0,
    right = 0,
    first,
  } = { ...base.indent, ...style.indent, ...item?.indent, ...paragraph.indent };
  const space = { ...base.space, ...style.space, ...paragraph.space };
  const heading = paragraph.heading ?? style.heading;
  const previous = currentBlocks(state).at(-1);
  // Between neighbours of one style the gap disappears from both sides. The previous block is
  // already in the list and is changed there, while `space` is a fresh object, so the style itself
  // stays untouched. A table, picture or break in between keeps the gap.
  if (
    space.contextual &&
    previous?.t === 'p' &&
    state.doc.styleOfBlock.get(previous) === resolved.styleId
  ) {
    previous.after = 0;
    space.before = 0;
  }
  const onFirstPiece = {
    first: first || undefined,
    list: item?.mark ? { level: item.level, mark: item.mark } : undefined,
    tabs: tabsOf(paragraph.runs, resolved.stops, left, resolved.rtl),
    before: space.before,
    anchors: paragraph.anchors,
  };
  // The pieces of a long paragraph must look like one. With 9000 characters there are pieces of
  // 4000, 4000 and 1000: the first has the mark, the tabs and the space before, the third has the
  // space after.
  return piecesOf(paragraph.runs).map((runs, index, pieces) =>
    definedFields<DocParagraph>({
      t: 'p',
      runs,
      heading: heading && Math.min(heading, MAX_HEADING),
      align: resolved.align,
      rtl: resolved.rtl,
      indent: left > 0 ? left : undefined,
      right: right > 0 ? right : undefined,
      line: space.line === 1 ? undefined : space.line,
      after: index === pieces.length - 1 ? space.after : undefined,
      ...(index === 0 && onFirstPiece),
    }),
  );
}

function piecesOf(runs: DocRun[]): DocRun[][] {
  // Starting with one empty piece lets an empty paragraph keep its line.
  const pieces: DocRun[][] = [[]];
  let room = PIECE_LENGTH;
  for (const run of runs) {
    for (let at = 0; at < run.text.length; ) {
      if (room <= 0) {
        pieces.push([]);
        room = PIECE_LENGTH;
      }
      // A cut between the two halves of an emoji would show two broken characters.
      const splitsPair = (run.text.codePointAt(at + room - 1) ?? 0) > 0xffff;
      const text = run.text.slice(at, at + room - Number(splitsPair));
      // A run that fits is used as it is; a divided one is copied, so that each part keeps the
      // look and the link.
      if (text) pieces.at(-1)!.push(text.length === run.text.length ? run : { ...run, text });
      at += text.length;
      // After a shortened cut the piece counts as full. If a pair starts at index 3999, the piece
      // ends with 3999 characters and the pair opens the next one. With room for one character,
      // the cut text is empty and the loop goes on in a new piece.
      room = splitsPair ? 0 : room - text.length;
    }
  }
  return pieces;
}
