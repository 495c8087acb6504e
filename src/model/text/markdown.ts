/**
 * Cuts a message text into blocks: paragraphs, code, formulas, tables, quotes and lists. Each line
 * is offered to the block rules in their order; what none of them takes is paragraph text.
 */

import { formatJson } from '#/model/files/formatJson';
import { formatXml } from '#/model/files/formatXml';
import { pastedCells } from '#/model/tables/delimited';
import { type InlineNode, parseInline } from './inlineMarkdown';
import { pipeTable } from './pipeTable';

export type MarkdownBlock =
  | { t: 'p' | 'quote'; children: InlineNode[] }
  | { t: 'heading'; level: number; children: InlineNode[] }
  /** `lang` is "math" for a formula and may be empty. */
  | { t: 'code'; v: string; lang: string }
  /** Cells as written; the first row is the header. */
  | { t: 'table'; rows: string[][] }
  | ListBlock;

export interface ListBlock {
  t: 'list';
  ordered: boolean;
  start: number;
  items: InlineNode[][];
  /** Only when an item has a box: ticked, empty, or no box. */
  checks?: (boolean | undefined)[];
}

export interface MarkdownOptions {
  /** UTF-16 units above which the text is shown as it is. */
  max?: number;
  /** A document rather than a message. */
  headings?: boolean;
}

export const MAX_MARKDOWN_LENGTH = 10_000;

interface Scan {
  lines: string[];
  hasHeadings: boolean;
  /** Set after an unclosed fence, because searching for the closing one again would fail too. */
  noFences?: boolean;
  noFormulas?: boolean;
}
/** The block that begins at a line, and the line after it. */
type BlockRule = (scan: Scan, at: number) => { block: MarkdownBlock; next: number } | undefined;

const FENCE = /^```[ \t]*(?:([\w+-]{1,20})[ \t]*)?$/;
const HEADING = /^(#{1,6}) +(?=.)/;
const QUOTE = /^> ?/;
const NUMBERED = /^(\d{1,3})[.)] +(?=\S)/;
const BULLET = /^[-*] +(?=\S)/;
const CHECKBOX = /^\[([ xX])\] +(?=\S)/;

const BLOCK_RULES: readonly BlockRule[] = [fence, formula, heading, table, quote, list];

export function parseMarkdown(text: string, options: MarkdownOptions = {}): MarkdownBlock[] {
  const { max = MAX_MARKDOWN_LENGTH, headings: hasHeadings = false } = options;
  const asWritten: MarkdownBlock = { t: 'p', children: [{ t: 'text', v: text }] };
  if (text.length > max) return [asWritten];
  const whole = hasHeadings ? undefined : wholeText(text);
  if (whole) return [whole];
  const blocks = parseBlocks({ lines: text.split('\n'), hasHeadings });
  return blocks.length > 0 ? blocks : [asWritten];
}

/** A message that is one JSON or XML document, or a table copied from a spreadsheet. */
function wholeText(text: string): MarkdownBlock | undefined {
  const v = text.trim();
  if (looksLikeJson(v))
    return formatJson(v, 'compact').ok ? { t: 'code', v, lang: 'json' } : undefined;
  if (looksLikeXml(v))
    return formatXml(v, 'compact').ok ? { t: 'code', v, lang: 'xml' } : undefined;
  const rows = pastedCells(text);
  return rows && { t: 'table', rows };
}

const looksLikeJson = (text: string) =>
  /^(?:\{\s*"|\[\s*[[{"])/.test(text) &&
  /[\]}]$/.test(text) &&
  (text.length >= 40 || text.includes('\n'));

const looksLikeXml = (text: string) =>
  text.startsWith('<?xml') ||
  (/^<svg[\s>]/.test(text) && text.endsWith('</svg>')) ||
  (/^<[a-z_]/i.test(text) && text.endsWith('>') && text.includes('\n'));

function parseBlocks(scan: Scan): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  let paragraph: string[] = [];
  const closeParagraph = () => {
    const isFilled = (line: string) => line.trim() !== '';
    const first = blocks.length > 0 ? paragraph.findIndex(isFilled) : 0;
    const lines = paragraph.slice(first, paragraph.findLastIndex(isFilled) + 1);
    if (lines.length > 0) blocks.push({ t: 'p', children: parseInline(lines.join('\n')) });
    paragraph = [];
  };
  let at = 0;
  while (at < scan.lines.length) {
    const found = firstBlock(scan, at);
    if (found) {
      closeParagraph();
      blocks.push(found.block);
      at = found.next;
    } else {
      paragraph.push(scan.lines[at]!);
      at++;
    }
  }
  closeParagraph();
  return blocks;
}

function firstBlock(scan: Scan, at: number) {
  for (const rule of BLOCK_RULES) {
    const found = rule(scan, at);
    if (found) return found;
  }
}

function findLine(lines: string[], from: number, test: (line: string) => boolean): number {
  for (let at = from; at < lines.length; at++) if (test(lines[at]!)) return at;
  return -1;
}

function fence(scan: Scan, at: number): ReturnType<BlockRule> {
  const opening = scan.noFences ? null : FENCE.exec(scan.lines[at]!);
  if (!opening) return undefined;
  const end = findLine(scan.lines, at + 1, (line) => line.trim() === '```');
  if (end < 0) {
    scan.noFences = true;
    return undefined;
  }
  const v = scan.lines.slice(at + 1, end).join('\n');
  return { block: { t: 'code', v, lang: (opening[1] ?? '').toLowerCase() }, next: end + 1 };
}

function formula(scan: Scan, at: number): ReturnType<BlockRule> {
  const { lines } = scan;
  if (scan.noFormulas || !lines[at]!.startsWith('$$')) return undefined;
  const closes = (line: string) => line.trimEnd().endsWith('$$');
  const isOneLine = lines[at]!.trimEnd().length > 4 && closes(lines[at]!);
  const end = isOneLine ? at : findLine(lines, at + 1, closes);
  if (end < 0) {
    scan.noFormulas = true;
    return undefined;
  }
  const written = lines
    .slice(at, end + 1)
    .join('\n')
    .trim();
  const v = written.slice(2, -2).trim();
  return v ? { block: { t: 'code', v, lang: 'math' }, next: end + 1 } : undefined;
}

function heading({ lines, hasHeadings }: Scan, at: number): ReturnType<BlockRule> {
  const line = lines[at]!;
  const opening = hasHeadings && !line.endsWith('\r') ? HEADING.exec(line) : null;
  if (!opening) return undefined;
  const children = parseInline(line.slice(opening[0].length));
  return { block: { t: 'heading', level: opening[1]!.length, children }, next: at + 1 };
}

function table({ lines }: Scan, at: number): ReturnType<BlockRule> {
  const found = pipeTable(lines, at);
  return found && { block: { t: 'table', rows: found.rows }, next: found.end + 1 };
}

function quote({ lines }: Scan, at: number): ReturnType<BlockRule> {
  if (!lines[at]!.startsWith('>') || !lines[at]!.replace(QUOTE, '').trim()) return undefined;
  let next = at;
  while (lines[next]?.startsWith('>')) next++;
  const inner = lines.slice(at, next).map((line) => line.replace(QUOTE, ''));
  return { block: { t: 'quote', children: parseInline(inner.join('\n')) }, next };
}

interface Item {
  /** Undefined for a bullet. */
  number?: number;
  text: string;
  check?: boolean;
}

function itemOf(line: string | undefined): Item | undefined {
  if (line === undefined) return undefined;
  const numbered = NUMBERED.exec(line);
  const prefix = numbered ?? BULLET.exec(line);
  if (!prefix) return undefined;
  const written = line.slice(prefix[0].length);
  const box = CHECKBOX.exec(written);
  return {
    number: numbered ? Number(numbered[1]) : undefined,
    text: box ? written.slice(box[0].length) : written,
    check: box ? box[1] !== ' ' : undefined,
  };
}

/** One line alone is a list only with a checkbox: people begin sentences with a dash. */
function list({ lines }: Scan, at: number): ReturnType<BlockRule> {
  const first = itemOf(lines[at]);
  if (!first) return undefined;
  const ordered = first.number !== undefined;
  const items = [first];
  let next = at + 1;
  for (;;) {
    const item = itemOf(lines[next]);
    if (!item || (item.number !== undefined) !== ordered) break;
    items.push(item);
    next++;
  }
  if (items.length === 1 && first.check === undefined) return undefined;
  const block: ListBlock = {
    t: 'list',
    ordered,
    start: first.number ?? 1,
    items: items.map((item) => parseInline(item.text)),
  };
  const checks = items.map((item) => item.check);
  if (checks.some((check) => check !== undefined)) block.checks = checks;
  return { block, next };
}
