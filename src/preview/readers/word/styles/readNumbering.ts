/** Reads a document's list definitions. Paragraphs name an instance, which names an abstract list. */
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { ruleTable, skipping } from '#/preview/readers/office/scanXml';
import { integerOf } from '#/preview/readers/office/values';
import { type Indent, indentOf, isOn, listLevelOf, valOf } from './properties';

export interface ListLevel {
  format?: string;
  /** The mark's template, in which "%2" stands for the count of the second level. */
  text?: string;
  start?: number;
  /** All numbers in the mark are decimal, whatever their own levels say. */
  legal?: boolean;
  /** The paragraph style that the level belongs to. */
  style?: string;
  indent?: Indent;
}

export interface AbstractList {
  levels: Map<number, ListLevel>;
  /** A numbering style whose list supplies the levels. */
  link?: string;
}

export interface ListInstance {
  list: string;
  /** Overrides of the abstract list's levels and start numbers. */
  levels: Map<number, ListLevel>;
  starts: Map<number, number>;
}

export interface WordNumbering {
  lists: Map<string, AbstractList>;
  nums: Map<string, ListInstance>;
}

interface NumberingState extends WordNumbering {
  list?: AbstractList;
  instance?: ListInstance;
  level?: ListLevel;
  overriddenLevel: number;
}

const MAX_LISTS = 4000;

const LIST_RULES = ruleTable<NumberingState>({
  abstractNum(state, attributes) {
    state.list = { levels: new Map() };
    if (state.lists.size < MAX_LISTS)
      state.lists.set(attributes.get('abstractNumId') ?? '', state.list);
  },
  num(state, attributes) {
    state.instance = { list: '', levels: new Map(), starts: new Map() };
    if (state.nums.size < MAX_LISTS) state.nums.set(attributes.get('numId') ?? '', state.instance);
  },
  abstractNumId({ instance }, attributes) {
    if (instance) instance.list = valOf(attributes);
  },
  lvlOverride(state, attributes) {
    state.overriddenLevel = listLevelOf(attributes.get('ilvl'));
  },
  startOverride({ instance, overriddenLevel }, attributes) {
    instance?.starts.set(overriddenLevel, integerOf(valOf(attributes)));
  },
  numStyleLink({ list }, attributes) {
    if (list) list.link = valOf(attributes);
  },
  lvl(state, attributes) {
    state.level = {};
    (state.instance ?? state.list)?.levels.set(listLevelOf(attributes.get('ilvl')), state.level);
  },
});

const LEVEL_RULES = ruleTable<ListLevel>({
  numFmt(level, attributes) {
    level.format = attributes.get('val');
  },
  lvlText(level, attributes) {
    level.text = valOf(attributes);
  },
  start(level, attributes) {
    level.start = integerOf(valOf(attributes));
  },
  isLgl(level, attributes) {
    level.legal = isOn(attributes);
  },
  pStyle(level, attributes) {
    level.style = valOf(attributes);
  },
  ind(level, attributes) {
    level.indent = indentOf(attributes);
  },
});

type NumOfStyle = (styleId: string) => string | undefined;

export function readNumbering(
  office: OfficePackage,
  path: string,
  numOfStyle: NumOfStyle,
): WordNumbering {
  const state: NumberingState = { lists: new Map(), nums: new Map(), overriddenLevel: 0 };
  const handler = skipping(['sectPrChange', 'Fallback', 'pPrChange'], {
    open(name, attributes) {
      LIST_RULES.get(name)?.(state, attributes);
      if (state.level) LEVEL_RULES.get(name)?.(state.level, attributes);
    },
    close(name) {
      if (name === 'abstractNum') state.list = undefined;
      if (name === 'num') state.instance = undefined;
      if (name === 'lvl') state.level = undefined;
    },
  });
  read(office, path, handler);
  followStyleLinks(state, numOfStyle);
  return { lists: state.lists, nums: state.nums };
}

/** A list defined only by a numbering style borrows the list of that style's own numbering. */
function followStyleLinks({ lists, nums }: WordNumbering, numOfStyle: NumOfStyle): void {
  const instances = [...nums.values()];
  for (const [id, { levels, link }] of lists) {
    const target = levels.size === 0 && link ? nums.get(numOfStyle(link) ?? '')?.list : undefined;
    if (target === undefined) continue;
    for (const instance of instances) if (instance.list === id) instance.list = target;
  }
}
