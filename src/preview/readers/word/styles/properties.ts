/** The run and paragraph properties that styles and the document's body write in the same way. */
import { channelsOf } from '#/model/colors';
import { type Attributes, ruleTable } from '#/preview/readers/office/scanXml';
import {
  clampOrMin,
  definedFields,
  hexColor,
  integerOf,
  numberOf,
  round2,
} from '#/preview/readers/office/values';
import type { DocAlign } from '#/preview/readers/word/blocks';

/** A field that is present but undefined switches an inherited value off. */
export interface RunLook {
  b?: boolean;
  i?: boolean;
  u?: boolean;
  s?: boolean;
  hidden?: boolean;
  caps?: boolean;
  color?: string;
  mark?: string;
  /** In half-points. */
  size?: number;
  /**
   * "base" is a value of its own, so that a style can undo an inherited superscript or subscript.
   */
  v?: 'sup' | 'sub' | 'base';
}

export interface Indent {
  left?: number;
  right?: number;
  first?: number;
}

export interface Spacing {
  before?: number;
  after?: number;
  line?: number;
  /** No space between paragraphs of the same style. */
  contextual?: boolean;
}

export interface TabStop {
  at: number;
  kind: string;
  dots: boolean;
}

export interface ParagraphProperties {
  /** From 1 to 9. */
  heading?: number;
  /** The numbering id. */
  num?: string;
  level?: number;
  /**
   * "Left" is stored rather than left out, so that it can replace an inherited alignment.
   */
  align?: DocAlign | 'left';
  /** Lines run from right to left. "Left" then stands for the side where they begin. */
  bidi?: boolean;
  indent?: Indent;
  space?: Spacing;
  stops?: TabStop[];
}

export const MAX_LIST_LEVEL = 8;
const MAX_TAB_STOPS = 30;
const MAX_INDENT = 480;
const MAX_SPACE = 48;
/**
 * An inch has 1440 twips and 96 CSS pixels, which makes 15 twips to a pixel.
 */
const TWIPS_PER_PX = 15;
/** Colours whose channels differ by less are grey; the view then uses the theme's text colour. */
const MIN_CHANNEL_SPREAD = 60;

const HIGHLIGHTS = new Map(
  Object.entries({
    yellow: '#fef08a',
    green: '#86efac',
    cyan: '#a5f3fc',
    magenta: '#f5d0fe',
    blue: '#bfdbfe',
    red: '#fecaca',
    darkBlue: '#93c5fd',
    darkCyan: '#67e8f9',
    darkGreen: '#4ade80',
    darkMagenta: '#e879f9',
    darkRed: '#f87171',
    darkYellow: '#facc15',
    darkGray: '#d1d5db',
    lightGray: '#e5e7eb',
  }),
);
const ALIGNMENTS = new Map(
  Object.entries<DocAlign>({
    center: 'center',
    right: 'right',
    end: 'right',
    both: 'justify',
    distribute: 'justify',
  }),
);
const OFF = new Set(['0', 'false', 'none', 'off']);

/** Most elements carry their one value in the attribute `val`. */
export const valOf = (attributes: Attributes) => attributes.get('val') ?? '';

/**
 * An element without a value is on, since the empty text is not among the words for off. That also
 * makes any underline style other than "none" an underline.
 */
export const isOn = (attributes: Attributes) => !OFF.has(valOf(attributes));

export const listLevelOf = (text?: string) => clampOrMin(integerOf(text), 0, MAX_LIST_LEVEL);

export const twipsToPx = (twips: number) => Math.round(twips / TWIPS_PER_PX);

/**
 * Undefined stays undefined, so a missing measure is not mistaken for 0. With a maximum of 48, 960
 * twips give 64 px and are cut to 48.
 */
const pxWithin = (twips: number | undefined, min: number, max: number) =>
  twips === undefined ? undefined : clampOrMin(twipsToPx(twips), min, max);

export function indentOf(attributes: Attributes): Indent {
  const twips = (name: string) => numberOf(attributes.get(name));
  const px = (value?: number) => pxWithin(value, -MAX_INDENT, MAX_INDENT);
  // A hanging indent wins over `firstLine` and becomes a negative first-line indent: 360 twips
  // give -24 px.
  const hanging = twips('hanging');
  return definedFields({
    left: px(twips('left') ?? twips('start')),
    right: px(twips('right') ?? twips('end')),
    first: px(hanging === undefined ? twips('firstLine') : -hanging),
  });
}

export function spaceOf(attributes: Attributes): Spacing {
  // Without a `lineRule` the line height is a multiple. Exact and minimum heights are measures of
  // length and are left out.
  const isMultiple = (attributes.get('lineRule') ?? 'auto') === 'auto';
  // A multiple is written in 240ths of a line: 360 gives 1.5. Results below 1 or above 3 are
  // clamped, and a missing or zero value sets no line height.
  const line = numberOf(attributes.get('line')) ?? 0;
  return definedFields({
    before: pxWithin(numberOf(attributes.get('before')), 0, MAX_SPACE),
    after: pxWithin(numberOf(attributes.get('after')), 0, MAX_SPACE),
    line: isMultiple && line > 0 ? round2(clampOrMin(line / 240, 1, 3)) : undefined,
  });
}

/** A text colour, unless it is black, white or grey, which one of the themes couldn't show. */
export function inkOf(value?: string): string | undefined {
  const color = hexColor(value);
  if (!color) return undefined;
  const channels = channelsOf(color);
  // Channels of 31, 73 and 125 differ by 94, so the colour is kept. Those of a grey differ by 0,
  // so it is dropped.
  return Math.max(...channels) - Math.min(...channels) >= MIN_CHANNEL_SPREAD ? color : undefined;
}

export function scriptOf(attributes: Attributes): 'sup' | 'sub' | 'base' {
  if (valOf(attributes) === 'superscript') return 'sup';
  return valOf(attributes) === 'subscript' ? 'sub' : 'base';
}

/** The heading that an `outlineLvl` element makes of a paragraph. */
export function outlineHeading(attributes: Attributes): number | undefined {
  // Levels count from 0 and headings from 1, so level 0 makes heading 1. Level 9 stands for body
  // text and makes none.
  const level = integerOf(valOf(attributes), -1);
  return level >= 0 && level <= 8 ? level + 1 : undefined;
}

/**
 * Appends a stop in the order read; sorting is left to `tabsOf`. An element without a position, or
 * one beyond the limit of 30, adds nothing. "Clear" stops are stored like others and keep their
 * kind.
 */
export function addTabStop(properties: ParagraphProperties, attributes: Attributes): void {
  const position = numberOf(attributes.get('pos'));
  properties.stops ??= [];
  if (position === undefined || properties.stops.length >= MAX_TAB_STOPS) return;
  const leader = attributes.get('leader');
  const dots = leader === 'dot' || leader === 'middleDot';
  properties.stops.push({ at: twipsToPx(position), kind: valOf(attributes) || 'left', dots });
}

const toggle =
  (field: 'b' | 'i' | 'u' | 's' | 'hidden' | 'caps') => (look: RunLook, attributes: Attributes) => {
    look[field] = isOn(attributes);
  };

export const LOOK_RULES = ruleTable<RunLook>({
  b: toggle('b'),
  i: toggle('i'),
  u: toggle('u'),
  strike: toggle('s'),
  dstrike: toggle('s'),
  vanish: toggle('hidden'),
  caps: toggle('caps'),
  smallCaps: toggle('caps'),
  // A grey or unreadable colour is stored as undefined rather than skipped, so that it replaces an
  // inherited colour when styles are merged.
  color(look, attributes) {
    look.color = inkOf(valOf(attributes));
  },
  highlight(look, attributes) {
    look.mark = HIGHLIGHTS.get(valOf(attributes));
  },
  // Sizes from 2 to 400 half-points, that is 1 to 200 points, are kept. Others are stored as
  // undefined, which also removes an inherited size.
  sz(look, attributes) {
    const size = numberOf(valOf(attributes)) ?? 0;
    look.size = size >= 2 && size <= 400 ? size : undefined;
  },
  vertAlign(look, attributes) {
    look.v = scriptOf(attributes);
  },
});

export const PARAGRAPH_RULES = ruleTable<ParagraphProperties>({
  numId(properties, attributes) {
    properties.num = valOf(attributes);
  },
  ilvl(properties, attributes) {
    properties.level = listLevelOf(valOf(attributes));
  },
  jc(properties, attributes) {
    // Any alignment that is not in the map, "start" among them, counts as left.
    properties.align = ALIGNMENTS.get(valOf(attributes)) ?? 'left';
  },
  bidi(properties, attributes) {
    properties.bidi = isOn(attributes);
  },
  ind(properties, attributes) {
    properties.indent = indentOf(attributes);
  },
  spacing(properties, attributes) {
    // `spacing` and `contextualSpacing` are separate elements that fill one object in either
    // order, so each must spread what the other has stored.
    properties.space = { ...properties.space, ...spaceOf(attributes) };
  },
  contextualSpacing(properties, attributes) {
    properties.space = { ...properties.space, contextual: isOn(attributes) };
  },
});
