/**
 * Scans the body, a header or a footer into blocks by handing each element to its rule.
 * The text reads as if every tracked change had been accepted.
 */
import { externalLinks, relations } from '#/preview/readers/office/relations';
import {
  type Attributes,
  type ElementRules,
  NO_ATTRIBUTES,
  ruleTable,
  scanXml,
  skipping,
} from '#/preview/readers/office/scanXml';
import type { DocBlock } from '#/preview/readers/word/blocks';
import { inkOf, LOOK_RULES, PARAGRAPH_RULES } from '#/preview/readers/word/styles/properties';
import { mathLine } from '#/preview/readers/word/text/mathLine';
import { DRAWING_OPENS, takeAlignment } from './drawings';
import { FIELD_CLOSES, FIELD_OPENS, takeInstruction } from './fields';
import { endParagraph, ownParagraph, PARAGRAPH_CLOSES, PARAGRAPH_OPENS } from './paragraphs';
import { REFERENCE_OPENS } from './references';
import { RUN_CLOSES, RUN_OPENS, resetLook, write } from './runs';
import { createScanState, type DocumentState, releaseHeldBack, type ScanState } from './state';
import { endTable, ownTable, shadeCell, TABLE_CLOSES, TABLE_OPENS } from './tables';

/** What tracked changes took away. */
const REMOVED = ['del', 'moveFrom'];
/** Also copies for older programs, and properties as they were before a tracked change. */
const SKIPPED = [
  ...REMOVED,
  'Fallback',
  'pPrChange',
  'rPrChange',
  'tblPrChange',
  'tblGridChange',
  'tcPrChange',
];

function flagRules(
  names: (keyof ScanState['inside'])[],
  isInside: boolean,
): ElementRules<ScanState> {
  const rules: ElementRules<ScanState> = {};
  for (const name of names) {
    rules[name] = ({ inside }) => {
      inside[name] = isInside;
    };
  }
  return rules;
}

const OPEN_RULES = ruleTable<ScanState>(
  flagRules(['sectPr', 'pPr', 't', 'tabs', 'trPr', 'tcPr', 'instrText', 'positionH'], true),
  PARAGRAPH_OPENS,
  RUN_OPENS,
  TABLE_OPENS,
  FIELD_OPENS,
  DRAWING_OPENS,
  REFERENCE_OPENS,
  {
    oMath(state) {
      state.formula = mathLine();
    },
    shd(state, attributes) {
      if (state.inside.rPr) state.directLook.mark = inkOf(attributes.get('fill'));
      else shadeCell(state, attributes);
    },
  },
);

const CLOSE_RULES = ruleTable<ScanState>(
  flagRules(
    ['sectPr', 'pPr', 't', 'tabs', 'trPr', 'tcPr', 'instrText', 'positionH', 'rPr', 'align'],
    false,
  ),
  PARAGRAPH_CLOSES,
  RUN_CLOSES,
  TABLE_CLOSES,
  FIELD_CLOSES,
);

/** Null when the scanner refuses the part. */
export function scanPart(
  doc: DocumentState,
  part: { path: string; xml: string; isZone: boolean },
): DocBlock[] | null {
  const state = createScanState({
    doc,
    isZone: part.isZone,
    relations: relations(doc.office, part.path),
    links: externalLinks(doc.office, part.path),
  });
  const handler = skipping(SKIPPED, {
    open: (name, attributes) => openElement(state, name, attributes),
    text: (text) => takeText(state, text),
    close: (name) => closeElement(state, name),
    done: () => doc.isStopped,
  });
  function open(name: string, attributes: Attributes): void {
    if (REMOVED.includes(name)) noteRemoval(state);
    handler.open?.(name, attributes);
  }
  if (!scanXml(part.xml, { ...handler, open })) return null;
  // The part may have been cut, or a limit reached: what was read so far is still shown.
  endOpenElements(state);
  releaseHeldBack(state);
  return state.blocks;
}

/** From the inside out, because a text box can hold a table within a paragraph. */
function endOpenElements(state: ScanState): void {
  const { paragraphs, tables } = state;
  while (paragraphs.length + tables.length > 0) {
    if (paragraphs.length > (tables.at(-1)?.paragraphsAround ?? 0)) endParagraph(state);
    else endTable(state);
  }
}

/** Among the properties of a paragraph or a table row, the element stands for that itself. */
function noteRemoval(state: ScanState): void {
  const paragraph = state.inside.pPr && ownParagraph(state);
  const row = state.inside.trPr && ownTable(state)?.row;
  if (paragraph) paragraph.isRemoved = true;
  if (row) row.isRemoved = true;
}

function openElement(state: ScanState, name: string, attributes: Attributes): void {
  if (state.doc.isStopped) return;
  if (state.formula) {
    state.formula.open(name, attributes.get('val'));
    return;
  }
  OPEN_RULES.get(name)?.(state, attributes);
  if (state.inside.rPr) {
    LOOK_RULES.get(name)?.(state.directLook, attributes);
    state.cachedLook = undefined;
  } else if (!state.inside.r && !state.inside.sectPr) {
    const paragraph = ownParagraph(state);
    if (paragraph) PARAGRAPH_RULES.get(name)?.(paragraph, attributes);
  }
}

function takeText(state: ScanState, text: string): void {
  if (state.formula) state.formula.text(text.trim() && text);
  else if (state.inside.instrText) takeInstruction(state, text);
  else if (state.inside.align) takeAlignment(state, text);
  else if (state.inside.t) write(state, text);
}

function closeElement(state: ScanState, name: string): void {
  if (!state.formula) {
    CLOSE_RULES.get(name)?.(state, NO_ATTRIBUTES);
    return;
  }
  const text = state.formula.close();
  if (text === null) return;
  state.formula = undefined;
  resetLook(state);
  write(state, text);
}
