/**
 * From the bytes of a file to text that a read-only preview can show: what kind of preview a name
 * gets, whether the bytes are text at all, and the text formatted or as it came.
 */
import { decodeText } from './decodeText';
import { LANGUAGE_KEYS, nameKey } from './fileKeys';
import { formatJson } from './formatJson';
import { countLines, type FormatMode, type FormatResult } from './formattingBuffer';
import { formatXml } from './formatXml';

export type PreviewKind = 'json' | 'xml' | 'zip' | 'pdf' | 'xlsx' | 'docx' | 'text';

export interface PreviewText {
  text: string;
  /** The file goes on beyond what was decoded. */
  truncated: boolean;
}

export const MAX_PREVIEW_BYTES = 2 * 1024 * 1024;

const TEXT_NAMES = words('license licence readme changelog notice authors copying procfile');
const KINDS = new Map<string, PreviewKind>([
  ...kindOf(LANGUAGE_KEYS, 'text'),
  ...kindOf(
    words('txt text log md markdown csv tsv jsonl ndjson html htm vue svelte astro'),
    'text',
  ),
  ...kindOf(words('diff patch srt vtt ics vcf mmd math'), 'text'),
  ...kindOf(words('json geojson webmanifest'), 'json'),
  ...kindOf(words('xml xsd xsl xslt plist svg kml gpx rss'), 'xml'),
  ...(['zip', 'pdf', 'xlsx', 'docx'] as const).map((kind) => [kind, kind] as const),
]);

function words(list: string): string[] {
  return list.split(' ');
}

function kindOf(keys: readonly string[], kind: PreviewKind) {
  return keys.map((key) => [key, kind] as const);
}

/** Undefined for a file that can't be previewed. */
export function previewKind(fileName = ''): PreviewKind | undefined {
  const key = nameKey(fileName);
  if (key) return KINDS.get(key);
  return TEXT_NAMES.includes(fileName.toLowerCase()) ? 'text' : undefined;
}

/** Returns no text for binary data. */
export function previewText(bytes: Uint8Array, cap = MAX_PREVIEW_BYTES): PreviewText | undefined {
  const truncated = bytes.length > cap;
  const used = truncated ? bytes.subarray(0, cap) : bytes;
  const text = decodeText(used, truncated);
  return text === undefined ? undefined : { text: text.replace(/\r\n?/g, '\n'), truncated };
}

export function formatPreview(
  kind: PreviewKind,
  text: string,
  mode: FormatMode | 'raw',
): FormatResult {
  if (mode === 'raw' || kind === 'text') return { ok: true, text };
  const inner = text.trim();
  const result = (kind === 'json' ? formatJson : formatXml)(inner, mode);
  if (!result.ok) {
    const before = text.length - text.trimStart().length;
    return { ok: false, line: result.line + countLines(text, 0, before) };
  }
  return result.limited ? { ...result, text } : result;
}
