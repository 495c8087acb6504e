/**
 * Finds the comments, strings, numbers, keywords and tags in one line of a file. Nothing carries
 * over between lines, so any line can be coloured without reading those before it.
 */
import { type LanguageFamily, languageOf } from './languages';

export type SyntaxKind = 'json' | 'xml' | 'diff' | 'code' | null;
export type ColorRole = 'key' | 'str' | 'num' | 'word' | 'com' | 'tag' | 'attr';

/** The spans of a line are in ascending order and don't overlap; `to` is exclusive. */
export interface ColorSpan {
  from: number;
  to: number;
  t: ColorRole;
}

export const MAX_HIGHLIGHT_LINE = 20_000;

export function syntaxOf(fileName: string): SyntaxKind {
  if (/\.(json|geojson|webmanifest|jsonl|ndjson)$/i.test(fileName)) return 'json';
  if (/\.(xml|xsd|xslt?|plist|svg|kml|gpx|rss|html?|vue)$/i.test(fileName)) return 'xml';
  if (/\.(diff|patch)$/i.test(fileName)) return 'diff';
  return languageOf(fileName) ? 'code' : null;
}

export function highlight(line: string, fileName: string): ColorSpan[] {
  if (line.length > MAX_HIGHLIGHT_LINE) return [];
  const kind = syntaxOf(fileName);
  if (kind === 'json') return jsonSpans(line);
  if (kind === 'xml') return xmlSpans(line);
  return kind === 'code' ? codeSpans(line, languageOf(fileName)!) : [];
}

/** Returns a token's role and, when it runs past the match, its end. Undefined leaves it plain. */
type Classify = (match: RegExpExecArray, end: number) => [ColorRole, number?] | undefined;

function spansOf(line: string, tokens: RegExp, classify: Classify): ColorSpan[] {
  const spans: ColorSpan[] = [];
  tokens.lastIndex = 0;
  for (let match = tokens.exec(line); match; match = tokens.exec(line)) {
    const token = classify(match, tokens.lastIndex);
    if (!token) continue;
    const [t, to = tokens.lastIndex] = token;
    spans.push({ from: match.index, to, t });
    tokens.lastIndex = to;
  }
  return spans;
}

/** The position after the closing quote, or undefined when the line ends first. */
function stringEnd(line: string, quote: string, from: number): number | undefined {
  for (let at = from; at < line.length; at++) {
    if (line[at] === quote) return at + 1;
    if (line[at] === '\\') at++;
  }
  return undefined;
}

function commentEnd(line: string, closer: string, from: number): number {
  const at = line.indexOf(closer, from);
  return at < 0 ? line.length : at + closer.length;
}

/** A marker such as "rem " is an ordinary word unless it begins the line. */
const isWordMarker = (marker: string) => /^[a-z@]/i.test(marker);
const escaped = (text: string) => text.replace(/\W/g, '\\$&');
const tokensByFamily = new Map<LanguageFamily, RegExp>();

function codeTokens(family: LanguageFamily): RegExp {
  let tokens = tokensByFamily.get(family);
  if (tokens) return tokens;
  const comments = [...family.block.map(([opener]) => opener), ...family.line]
    .filter((marker) => !isWordMarker(marker))
    // After "$" or "{", a "#" is the shell's argument count or string length.
    .map((marker) => (marker === '#' ? '(?<![{$])#' : escaped(marker)));
  const rest = String.raw`\b(\d+(?:\.\d+)?)\b|\b[A-Za-z_]\w*`;
  tokens = new RegExp(`(${comments.join('|')})|([${family.quotes}])|${rest}`, 'g');
  tokensByFamily.set(family, tokens);
  return tokens;
}

function codeSpans(line: string, family: LanguageFamily): ColorSpan[] {
  const indent = line.length - line.trimStart().length;
  if (family.line.some((marker) => isWordMarker(marker) && line.startsWith(marker, indent))) {
    return [{ from: indent, to: line.length, t: 'com' }];
  }
  return spansOf(line, codeTokens(family), ([text, comment, quote, number], end) => {
    if (comment) {
      const block = family.block.find(([opener]) => opener === comment);
      return ['com', block ? commentEnd(line, block[1], end) : line.length];
    }
    if (quote) return ['str', stringEnd(line, quote, end) ?? line.length];
    if (number) return ['num'];
    return family.words.has(text.toLowerCase()) ? ['word'] : undefined;
  });
}

const JSON_TOKENS = /(")|\b(true|false|null)\b|(?<!\w)-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?\b/g;
const COLON = /\s*:/y;

function jsonSpans(line: string): ColorSpan[] {
  // After an unclosed string no later one closes either; searching again would be quadratic.
  let isUnclosed = false;
  return spansOf(line, JSON_TOKENS, ([, quote, word], end) => {
    if (!quote) return [word ? 'word' : 'num'];
    const to = isUnclosed ? undefined : stringEnd(line, quote, end);
    isUnclosed = to === undefined;
    if (to === undefined) return undefined;
    COLON.lastIndex = to;
    return [COLON.test(line) ? 'key' : 'str', to];
  });
}

const XML_TOKENS =
  /(<!--)|(<\/?[A-Za-z_][\w:.-]*|[/?]?>|<[?!][\w-]*)|("[^"]*"|'[^']*')|[A-Za-z_][\w:.-]*/g;

function xmlSpans(line: string): ColorSpan[] {
  let isInTag = false;
  return spansOf(line, XML_TOKENS, ([, comment, tag, value], end) => {
    if (comment) return ['com', commentEnd(line, '-->', end)];
    if (tag) {
      isInTag = !tag.endsWith('>');
      return ['tag'];
    }
    if (!isInTag) return undefined;
    if (value) return ['str'];
    return line[end] === '=' ? ['attr'] : undefined;
  });
}
