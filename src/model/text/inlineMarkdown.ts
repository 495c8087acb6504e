/**
 * Parses inline formatting. Code spans and links are found first and never split. Emphasis is then
 * matched around them in one forward scan, so that no input is slow.
 */
import { type ParsedLink, splitLinks } from './links';
import { wordAt, wordBefore } from './wordCharacters';

export type InlineNode =
  | { t: 'text'; v: string }
  | { t: 'code'; v: string }
  | { t: 'link'; v: string; link: ParsedLink }
  | { t: 'bold' | 'italic' | 'strike'; children: InlineNode[] };

/** A range in which emphasis markers are ignored. */
interface Span {
  from: number;
  to: number;
  node: InlineNode;
}

const STYLES = [
  { mark: '**', t: 'bold' },
  { mark: '~~', t: 'strike' },
  { mark: '_', t: 'italic' },
] as const;
type Style = (typeof STYLES)[number];

const MAX_DEPTH = 3;
const CODE = /`([^`\n]+)`/g;
const MAY_HOLD_LINK = /https?:\/\/|www\./i;
const isBlank = (character: string | undefined) => character !== undefined && !character.trim();

export const parseInline = (text: string): InlineNode[] => parseAt(text, 0);

export const plainInline = (text: string) => plainNodes(parseInline(text));

export const plainNodes = (nodes: readonly InlineNode[]): string =>
  nodes.map((node) => ('children' in node ? plainNodes(node.children) : node.v)).join('');

/** One pass over a text; emphasis inside emphasis has a pass of its own. */
interface Scan {
  text: string;
  spans: readonly Span[];
  /** The index of the first span that the scan has not passed yet. */
  next: number;
  lineEnd: number;
  /** Styles known to have no closing marker on this line. */
  unclosed: Set<Style>;
}

function parseAt(text: string, depth: number): InlineNode[] {
  const spans = protectedSpans(text);
  const scan: Scan = { text, spans, next: 0, lineEnd: -1, unclosed: new Set() };
  const nodes: InlineNode[] = [];
  let plainFrom = 0;
  let at = 0;
  while (at < text.length) {
    if (text[at] === '\n') scan.unclosed.clear();
    const style = depth < MAX_DEPTH ? styleAt(text, at) : undefined;
    const isSpan = spans[scan.next]?.from === at;
    const span = isSpan ? spans[scan.next] : style && emphasisAt(scan, at, style, depth);
    if (!span) {
      at += style?.mark.length ?? 1;
      continue;
    }
    if (at > plainFrom) nodes.push({ t: 'text', v: text.slice(plainFrom, at) });
    nodes.push(span.node);
    at = plainFrom = span.to;
    while (scan.next < spans.length && spans[scan.next]!.from < at) scan.next++;
  }
  if (plainFrom < text.length) nodes.push({ t: 'text', v: text.slice(plainFrom) });
  return nodes;
}

const styleAt = (text: string, at: number) => STYLES.find(({ mark }) => text.startsWith(mark, at));

function emphasisAt(scan: Scan, at: number, style: Style, depth: number): Span | undefined {
  const { text, unclosed } = scan;
  if (unclosed.has(style) || !opens(text, at, style)) return undefined;
  if (scan.lineEnd < at) scan.lineEnd = endOfLine(text, at);
  const inside = at + style.mark.length;
  const close = closerOf(scan, inside + 1, style);
  if (close < 0) {
    unclosed.add(style);
    return undefined;
  }
  const children = parseAt(text.slice(inside, close), depth + 1);
  return { from: at, to: close + style.mark.length, node: { t: style.t, children } };
}

const endOfLine = (text: string, from: number) => {
  const end = text.indexOf('\n', from);
  return end < 0 ? text.length : end;
};

function opens(text: string, at: number, { mark }: Style): boolean {
  const next = text[at + mark.length];
  if (next === undefined || isBlank(next) || next === mark[0]) return false;
  return mark !== '_' || !wordBefore(text, at);
}

/** The next mark on the line that may close, -1 without one. */
function closerOf({ text, spans, next, lineEnd }: Scan, from: number, { mark }: Style): number {
  let span = next;
  let at = text.indexOf(mark, from);
  while (at >= 0 && at < lineEnd) {
    while (span < spans.length && spans[span]!.to <= at) span++;
    const around = spans[span];
    if (around && around.from <= at) {
      at = text.indexOf(mark, around.to);
      continue;
    }
    if (!isBlank(text[at - 1]) && (mark !== '_' || !wordAt(text, at + 1))) return at;
    at = text.indexOf(mark, at + 1);
  }
  return -1;
}

function protectedSpans(text: string): Span[] {
  const spans: Span[] = [];
  let from = 0;
  for (const code of text.matchAll(CODE)) {
    const to = code.index + code[0].length;
    addLinks(spans, text.slice(from, code.index), from);
    spans.push({ from: code.index, to, node: { t: 'code', v: code[1]! } });
    from = to;
  }
  addLinks(spans, text.slice(from), from);
  return spans;
}

function addLinks(spans: Span[], text: string, offset: number) {
  if (!MAY_HOLD_LINK.test(text)) return;
  let from = offset;
  for (const segment of splitLinks(text)) {
    const v = segment.link ? withoutClosers(segment.text) : segment.text;
    const link = v === segment.text ? segment.link : splitLinks(v)[0]?.link;
    if (link) spans.push({ from, to: from + v.length, node: { t: 'link', v, link } });
    from += segment.text.length;
  }
}

/** Marks at the end of a link close the emphasis around it. */
function withoutClosers(link: string): string {
  let end = link.length;
  for (;;) {
    if (link[end - 1] === '_') end--;
    else if (link.endsWith('**', end) || link.endsWith('~~', end)) end -= 2;
    else return link.slice(0, end);
  }
}
