/**
 * Scans XML in one forward pass and reports tags and text, with namespace prefixes dropped.
 * It builds no tree and never recurses, and it refuses any text that declares a type or an entity.
 */
export type Attributes = ReadonlyMap<string, string>;

export interface XmlHandler {
  open?(name: string, attributes: Attributes): void;
  /** Also called right after `open` for a self-closing tag. */
  close?(name: string): void;
  /** The text of one element may arrive in several pieces. */
  text?(text: string): void;
  /** Asked before every step; true stops the scan. */
  done?(): boolean;
}

export const NO_ATTRIBUTES: Attributes = new Map();

const DECLARATION = /<!(?:DOCTYPE|ENTITY)/i;
/** No reader needs more, and a megabyte as a style's id would be compared for every run. */
const MAX_ATTRIBUTE = 4096;
const BANG = 0x21;
const DOUBLE_QUOTE = 0x22;
const SINGLE_QUOTE = 0x27;
const SLASH = 0x2f;
const COLON = 0x3a;
const EQUALS = 0x3d;
const QUESTION_MARK = 0x3f;

/** False when the text is refused. Unfinished markup just ends the scan. */
export function scanXml(xml: string, handler: XmlHandler): boolean {
  if (DECLARATION.test(xml)) return false;
  const findTagEnd = tagEndFinder(xml);
  let at = 0;
  while (!handler.done?.()) {
    const start = xml.indexOf('<', at);
    if (start < 0) break;
    if (start > at) handler.text?.(decodeEntities(xml.slice(at, start)));
    const first = xml.charCodeAt(start + 1);
    if (first === BANG && xml.startsWith('<!--', start)) {
      const end = xml.indexOf('-->', start);
      if (end < 0) break;
      at = end + 3;
    } else if (first === BANG && xml.startsWith('<![CDATA[', start)) {
      const end = xml.indexOf(']]>', start);
      if (end < 0) break;
      handler.text?.(xml.slice(start + 9, end));
      at = end + 3;
    } else {
      const end = findTagEnd(start);
      if (end < 0) break;
      if (first === SLASH) handler.close?.(localName(xml.slice(start + 2, end).trim()));
      else if (first !== BANG && first !== QUESTION_MARK) startTag(xml, start + 1, end, handler);
      at = end + 1;
    }
  }
  return true;
}

/**
 * Finds the first ">" outside quotes, or -1. The next position of each character is remembered,
 * or a text without any quote would be searched to its end for every tag.
 */
function tagEndFinder(xml: string): (from: number) => number {
  const none = xml.length;
  const find = (char: string, from: number) => {
    const found = xml.indexOf(char, from);
    return found < 0 ? none : found;
  };
  let bracket = -1;
  let double = -1;
  let single = -1;
  return (from) => {
    for (let at = from; at < none; ) {
      if (bracket < at) bracket = find('>', at);
      if (double < at) double = find('"', at);
      if (single < at) single = find("'", at);
      if (bracket < double && bracket < single) return bracket;
      at = (double < single ? find('"', double + 1) : find("'", single + 1)) + 1;
    }
    return -1;
  };
}

const localName = (name: string) => name.slice(name.indexOf(':') + 1);

const isSpace = (code: number) =>
  code <= 0x20
    ? code === 0x20 || (code >= 0x09 && code <= 0x0d)
    : code >= 0xa0 && String.fromCharCode(code).trim() === '';

function startTag(xml: string, from: number, tagEnd: number, handler: XmlHandler): void {
  const isSelfClosing = xml.charCodeAt(tagEnd - 1) === SLASH;
  const to = isSelfClosing ? tagEnd - 1 : tagEnd;
  let nameStart = from;
  let at = from;
  for (; at < to; at++) {
    const code = xml.charCodeAt(at);
    if (code > COLON && code < 0x80) continue;
    if (isSpace(code)) break;
    if (code === COLON && nameStart === from) nameStart = at + 1;
  }
  const name = xml.slice(nameStart, at);
  handler.open?.(name, at < to ? readAttributes(xml, at, to) : NO_ATTRIBUTES);
  if (isSelfClosing) handler.close?.(name);
}

function skipSpace(xml: string, from: number): number {
  let at = from;
  while (isSpace(xml.charCodeAt(at))) at++;
  return at;
}

function attributeNameEnd(xml: string, from: number, to: number): number {
  let at = from;
  for (; at < to; at++) {
    const code = xml.charCodeAt(at);
    if (code > EQUALS && code < 0x80) continue;
    if (code === EQUALS || code === SLASH || code === DOUBLE_QUOTE || code === SINGLE_QUOTE) break;
    if (isSpace(code)) break;
  }
  return at;
}

/** Stops at the first place that isn't a name, "=" and a quoted value. */
function readAttributes(xml: string, from: number, to: number): Attributes {
  const attributes = new Map<string, string>();
  for (let at = from; at < to; ) {
    const nameStart = skipSpace(xml, at);
    const nameEnd = attributeNameEnd(xml, nameStart, to);
    const equals = skipSpace(xml, nameEnd);
    if (nameEnd === nameStart || xml.charCodeAt(equals) !== EQUALS) break;
    const opening = skipSpace(xml, equals + 1);
    const quote = xml[opening];
    if (quote !== '"' && quote !== "'") break;
    const closing = xml.indexOf(quote, opening + 1);
    if (closing < 0 || closing >= to) break;
    const value = decodeEntities(
      xml.slice(opening + 1, Math.min(closing, opening + 1 + MAX_ATTRIBUTE)),
    );
    attributes.set(localName(xml.slice(nameStart, nameEnd)), value);
    at = closing + 1;
  }
  return attributes;
}

const ENTITY = /&(?:(amp|lt|gt|quot|apos)|#x([\da-fA-F]{1,6})|#(\d{1,7}));/g;
const NAMED_ENTITIES = new Map(
  Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }),
);

function decodeEntities(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(ENTITY, (written, name?: string, hex?: string, decimal?: string) => {
    if (name) return NAMED_ENTITIES.get(name)!;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    if (code > 0x10ffff) return written;
    const isUnusable = code === 0 || (code >= 0xd800 && code <= 0xdfff);
    return isUnusable ? '\ufffd' : String.fromCodePoint(code);
  });
}

/** Wraps a handler so that it sees nothing of the named elements and their content. */
export function skipping(names: readonly string[], handler: XmlHandler): XmlHandler {
  const skipped = new Set(names);
  let depth = 0;
  return {
    open(name, attributes) {
      if (depth > 0 || skipped.has(name)) depth++;
      else handler.open?.(name, attributes);
    },
    close(name) {
      if (depth > 0) depth--;
      else handler.close?.(name);
    },
    text(text) {
      if (depth === 0) handler.text?.(text);
    },
    done: handler.done,
  };
}

/** What each element does to a reader's state. */
export type ElementRules<State> = Record<string, (state: State, attributes: Attributes) => void>;

/** A `Map`, because a file may well hold an element called "constructor". */
export const ruleTable = <State>(...groups: ElementRules<State>[]) =>
  new Map(groups.flatMap((rules) => Object.entries(rules)));
