/** How the blocks of a message show in a bubble: what is cut short, folded, or opens as a file. */

import { previewKind } from '#/model/files/previewText';
import { cut } from '#/model/text/cleanText';
import { type InlineNode, plainInline, plainNodes } from '#/model/text/inlineMarkdown';
import type { MarkdownBlock } from '#/model/text/markdown';

/** What the file preview shows; its other callers add where the bytes come from. */
export interface PreviewSource {
  /** Decides how it is shown. */
  name: string;
  text?: string;
  rows?: string[][];
  mediaId?: string;
  /** The file's size as text. */
  size?: string;
}

/** Items of a list, rows of a table or characters of code; `to` is exclusive. */
export interface BlockRange {
  from: number;
  to: number;
}

export const SNIPPET_LINES = 8;
export const SNIPPET_ROWS = 6;
const MAX_SNIPPET = 600;
const LINE_LENGTH = 40;
const LONG_MESSAGE_LINES = 18;

/** File extensions that differ from the language's name. */
const ENDINGS = new Map(
  [
    'javascript js, typescript ts, python py, golang go, bash sh, shell sh, zsh sh, kotlin kt',
    'ruby rb, rust rs, mermaid mmd, latex math, c++ cpp, csharp cs, powershell ps1, perl pl',
    'pascal pas, delphi pas, vbnet vb, vbscript vbs, haskell hs, elixir ex, erlang erl',
    'clojure clj, fsharp fs, ocaml ml, julia jl, makefile mk, solidity sol, terraform tf',
    'graphql gql, protobuf proto, fortran f90, cobol cob, assembly asm, objectivec m',
  ].flatMap((line) => line.split(', ').map((pair) => pair.split(' ') as [string, string])),
);

const OPENING_LANGUAGES = ['json', 'xml', 'csv', 'tsv'];

const lineCount = (text: string) => text.split('\n').length;

export const isDrawing = (code: string, lang = '') =>
  lang === 'svg' || ((lang === 'xml' || !lang) && /^\s*<svg[\s>]/.test(code));

export const isFormula = (lang: string | undefined) => lang === 'math' || lang === 'latex';

/** The file that a code block or table opens as. Other blocks have none. */
export function blockSource(block: MarkdownBlock | undefined): PreviewSource | undefined {
  if (block?.t === 'table') {
    return { name: 'table.tsv', rows: block.rows.map((row) => row.map(plainInline)) };
  }
  return block?.t === 'code' ? { name: codeName(block.v, block.lang), text: block.v } : undefined;
}

function codeName(code: string, lang: string): string {
  if (isDrawing(code, lang)) return 'message.svg';
  const name = `message.${ENDINGS.get(lang) ?? lang}`;
  return previewKind(name) ? name : 'message.txt';
}

/** The bubble shows a snippet and a button. */
export const codeOpens = (code: string, lang = '') =>
  OPENING_LANGUAGES.includes(lang) || lineCount(code) > SNIPPET_LINES;

export const snippetOf = (code: string) =>
  cut(code.split('\n', SNIPPET_LINES).join('\n'), MAX_SNIPPET);

/** Whether a bubble folds, by an estimate of its height in lines. */
export function isLongMessage(blocks: readonly MarkdownBlock[]): boolean {
  return blocks.reduce((lines, block) => lines + blockLines(block), 0) > LONG_MESSAGE_LINES;
}

/** The blocks and list items that can be seen in the first `lines` lines; each fills at least one. */
export function firstLines(blocks: readonly MarkdownBlock[], lines: number): MarkdownBlock[] {
  const seen: MarkdownBlock[] = [];
  for (let left = lines, at = 0; left > 0 && at < blocks.length; at++) {
    const block = blocks[at]!;
    const isList = block.t === 'list';
    seen.push(isList ? { ...block, items: block.items.slice(0, left) } : block);
    left -= isList ? block.items.length : 1;
  }
  return seen;
}

function blockLines(block: MarkdownBlock): number {
  switch (block.t) {
    case 'code':
      return Math.min(lineCount(block.v), SNIPPET_LINES) + 1;
    case 'table':
      return Math.min(block.rows.length, SNIPPET_ROWS) + 1;
    case 'list':
      return block.items.reduce((lines, item) => lines + wrappedLines(item), 0);
    default:
      return wrappedLines(block.children);
  }
}

const wrappedLines = (nodes: readonly InlineNode[]) =>
  plainNodes(nodes)
    .split('\n')
    .reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / LINE_LENGTH)), 0);
