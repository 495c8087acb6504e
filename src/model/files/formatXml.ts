/**
 * Checks that an XML text is well formed as far as its tags go, and writes it again, indented or
 * without the blanks between them. Where text and elements mix, every blank counts and stays.
 */
import {
  type FormatMode,
  type FormatResult,
  type FormattingBuffer,
  faultAt,
  formattingBuffer,
} from './formattingBuffer';

/**
 * Also bounds the recursion of `write` and `copy`, which go one call deeper for each level.
 */
const MAX_NESTING = 200;

interface Node {
  /** Text as written, or the start tag, or a whole comment, declaration or empty element. */
  token: string;
  /**
   * Index of the token in the whole text, from which the line of a fault is counted.
   */
  at: number;
  isText: boolean;
  /** Elements only. */
  name?: string;
  children: Node[];
  /**
   * The end tag as written, such as `</a >`. It stays empty for text, comments and empty elements,
   * so it can be appended without a check.
   */
  endToken: string;
}

/**
 * Whatever stands between the two marks is taken unread, so the `</a>` in `<![CDATA[</a>]]>`
 * closes nothing.
 */
const ENCLOSED: readonly [open: string, close: string][] = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
];
/**
 * These patterns are sticky: they match only at `lastIndex`, which `match` sets before each use.
 */
const END_TAG = /<\/([^\s<>/]+)\s*>/y;
const START_NAME = /<([^\s<>/!?][^\s<>/]*)/y;
/**
 * A quoted value may contain ">", so the tag `<a x='>'>` doesn't end early. A name without a value
 * doesn't match and makes the tag a fault.
 */
const ATTRIBUTE = /\s+[^\s<>/=]+\s*=\s*(?:"[^"]*"|'[^']*')/y;
const START_END = /\s*(\/?)>/y;

export function formatXml(text: string, mode: FormatMode): FormatResult {
  const tree = readTree(text);
  if (typeof tree === 'number') return faultAt(text, tree);
  const isPretty = mode === 'pretty';
  const output = formattingBuffer(isPretty);
  let isFirst = true;
  const newLine = (depth: number) => {
    if (isPretty) output.append((isFirst ? '' : '\n') + '  '.repeat(depth));
    isFirst = false;
  };
  for (const node of tree) {
    if (!node.isText) write(node, 0, output, newLine);
    else if (!isBlank(node)) return faultAt(text, node.at + node.token.search(/\S/));
  }
  return output.result(text);
}

const isBlank = (node: Node) => node.isText && !node.token.trim();

function write(
  node: Node,
  depth: number,
  output: FormattingBuffer,
  newLine: (depth: number) => void,
) {
  newLine(depth);
  output.append(node.token);
  // One child with visible text makes the content mixed, and then the whole subtree is copied with
  // its blanks: `<p>a <b> b</b> </p>` stays as it is. With elements only, the blank nodes are
  // dropped and each child gets its own line. With neither, as in `<a>  </a>`, the end tag follows
  // directly.
  if (node.children.some((child) => child.isText && !isBlank(child))) {
    for (const child of node.children) copy(child, output);
  } else if (node.children.some((child) => !child.isText)) {
    for (const child of node.children) {
      if (!child.isText) write(child, depth + 1, output, newLine);
    }
    newLine(depth);
  }
  output.append(node.endToken);
}

/**
 * Takes no `newLine`, since a break added at any depth would change the mixed text.
 */
function copy(node: Node, output: FormattingBuffer) {
  output.append(node.token);
  for (const child of node.children) copy(child, output);
  output.append(node.endToken);
}

/** The top-level nodes, or the index of the first error. */
function readTree(text: string): Node[] | number {
  // The root has no name, so an end tag with nothing open matches no parent and is a fault at its
  // own place.
  const root = nodeAt(0, '');
  const open = [root];
  let at = 0;
  while (at < text.length) {
    const parent = open.at(-1)!;
    const end = match(END_TAG, text, at);
    if (end) {
      if (end[1] !== parent.name) return at;
      parent.endToken = end[0];
      open.pop();
      at += end[0].length;
      continue;
    }
    const node = readNode(text, at);
    // `open` also holds the root, so its length is 201 when the 201st nested element arrives, and
    // that one is refused.
    if (!node || (node.name && open.length > MAX_NESTING)) return at;
    parent.children.push(node);
    if (node.name) open.push(node);
    at += node.token.length;
  }
  // Elements still open at the end count as a fault at the end of the text, as does a text without
  // any markup.
  const isWhole = open.length === 1 && root.children.some((child) => !child.isText);
  return isWhole ? root.children : text.length;
}

/**
 * The position has to be set each time, because a sticky pattern keeps its place after a match and
 * returns to 0 after a failure.
 */
function match(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

const nodeAt = (at: number, token: string, name?: string, isText = false): Node => ({
  token,
  at,
  isText,
  name,
  children: [],
  endToken: '',
});

function readNode(text: string, at: number): Node | undefined {
  if (text[at] !== '<') {
    const end = text.indexOf('<', at);
    return nodeAt(at, text.slice(at, end < 0 ? text.length : end), undefined, true);
  }
  for (const [open, close] of ENCLOSED) {
    if (!text.startsWith(open, at)) continue;
    const end = text.indexOf(close, at + open.length);
    return end < 0 ? undefined : nodeAt(at, text.slice(at, end + close.length));
  }
  return text.startsWith('<!DOCTYPE', at) ? documentType(text, at) : startTag(text, at);
}

/** Ends at the first ">" outside its bracketed part. */
function documentType(text: string, at: number): Node | undefined {
  // The search starts behind the declaration's own "<". A "[" jumps to the next "]", so the ">"
  // characters in `[<!ENTITY b ">">]` don't end it; a further "<" outside the brackets is a fault.
  const special = /[<>[]/g;
  special.lastIndex = at + 1;
  for (let found = special.exec(text); found; found = special.exec(text)) {
    if (found[0] === '>') return nodeAt(at, text.slice(at, found.index + 1));
    const close = found[0] === '[' ? text.indexOf(']', found.index) : -1;
    if (close < 0) return undefined;
    special.lastIndex = close + 1;
  }
  return undefined;
}

function startTag(text: string, at: number): Node | undefined {
  const name = match(START_NAME, text, at);
  if (!name) return undefined;
  let end = at + name[0].length;
  for (let next = match(ATTRIBUTE, text, end); next; next = match(ATTRIBUTE, text, end)) {
    end += next[0].length;
  }
  const close = match(START_END, text, end);
  if (!close) return undefined;
  const token = text.slice(at, end + close[0].length);
  // An empty element such as `<b/>` gets no name, so `readTree` doesn't wait for its end tag.
  return nodeAt(at, token, close[1] ? undefined : name[1]);
}
