/** Reads a document's paragraph and character styles, and merges each with those it is based on. */
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { type Attributes, ruleTable, skipping } from '#/preview/readers/office/scanXml';
import { isTrue } from '#/preview/readers/office/values';
import {
  addTabStop,
  LOOK_RULES,
  outlineHeading,
  PARAGRAPH_RULES,
  type ParagraphProperties,
  type RunLook,
  valOf,
} from './properties';
import { styleChain } from './styleChain';

/**
 * Reads the style definitions into one record per id, then merges them on demand. While a style or
 * the document defaults are open, each element goes to the rules that fill the current record.
 * Resolving an id follows its chain of bases, lets nearer styles override farther ones and keeps
 * the result for the next call. The defaults stay apart in `base` and are not part of a resolved
 * style.
 */
export interface StyleRecord extends ParagraphProperties {
  look: RunLook;
  based?: string;
}

export interface WordStyles {
  /** The document's defaults. */
  base: StyleRecord;
  /** The id of the style of paragraphs that name none. */
  fallback: string;
  resolve(styleId: string): StyleRecord;
}

const MAX_STYLES = 4000;
const MAX_CHAIN = 12;
const NO_STYLE: StyleRecord = { look: {} };

const STYLE_RULES = ruleTable<StyleRecord>({
  basedOn(record, attributes) {
    record.based = valOf(attributes);
  },
  name(record, attributes) {
    const level =
      valOf(attributes) === 'Title' ? 1 : /^heading ([1-9])$/i.exec(valOf(attributes))?.[1];
    // The name wins over the outline level in whichever order they come: this rule always
    // overwrites, while `outlineLvl` fills only an empty heading.
    if (level) record.heading = Number(level);
  },
  outlineLvl(record, attributes) {
    const heading = outlineHeading(attributes);
    if (heading) record.heading ??= heading;
  },
  tab: addTabStop,
});

export function readStyles(office: OfficePackage, path: string): WordStyles {
  const records = new Map<string, StyleRecord>();
  const base: StyleRecord = { look: {} };
  let fallback = '';
  let record: StyleRecord | undefined;

  function open(name: string, attributes: Attributes): void {
    if (name === 'style') {
      const id = attributes.get('styleId') ?? '';
      record = { look: {} };
      // Beyond the limit the record is still filled but not stored, so its properties don't spill
      // into the style before it.
      if (records.size < MAX_STYLES) records.set(id, record);
      if (attributes.get('type') === 'paragraph' && isTrue(attributes.get('default')))
        fallback = id;
    } else if (name === 'docDefaults') {
      record = base;
    } else if (record) {
      LOOK_RULES.get(name)?.(record.look, attributes);
      // A style rule takes precedence over a paragraph rule of the same name.
      (STYLE_RULES.get(name) ?? PARAGRAPH_RULES.get(name))?.(record, attributes);
    }
  }

  function close(name: string): void {
    if (name === 'style' || name === 'docDefaults') record = undefined;
  }

  // `tblStylePr` holds the look of single parts of a table, and the two change elements hold
  // properties from before a tracked change. Read as usual, they would overwrite the style's own.
  read(office, path, skipping(['tblStylePr', 'pPrChange', 'rPrChange'], { open, close }));
  return { base, fallback, resolve: resolver(records) };
}

function resolver(records: ReadonlyMap<string, StyleRecord>): WordStyles['resolve'] {
  const resolved = new Map<string, StyleRecord>();
  return (id) => {
    if (!records.has(id)) return NO_STYLE;
    // The merged record is cached and shared by later calls, so callers must not change it.
    if (!resolved.has(id))
      resolved.set(id, styleChain(records, id, MAX_CHAIN).reduce(merge, NO_STYLE));
    return resolved.get(id)!;
  };
}

/**
 * Fields of `style` win, even those present but undefined. Look, indent and space merge field by
 * field, so a style that sets only the left indent keeps the inherited right one. Tab stops add
 * up, the base's first.
 */
const merge = (base: StyleRecord, style: StyleRecord): StyleRecord => ({
  ...base,
  ...style,
  look: { ...base.look, ...style.look },
  indent: { ...base.indent, ...style.indent },
  space: { ...base.space, ...style.space },
  stops: [...(base.stops ?? []), ...(style.stops ?? [])],
});
