/**
 * Title and description of a web page, read from its first part without a page parser. Every step
 * walks the text forward once, so that no page can make it slow.
 */
import { cleanLine } from '#/model/text/cleanText';
import type { FetchedPreview } from './linkPreview';
import { MAX_PREVIEW_DESCRIPTION, MAX_PREVIEW_TITLE } from './linkPreview';

interface MetaTag {
  name: string;
  content: string;
}

const MAX_META = 500;
/**
 * The value lands in group 1 or group 2, depending on the quotes. There is no g flag, so each exec
 * starts at the beginning of the tag it is given.
 */
const NAME = /\b(?:property|name)\s*=\s*(?:"([^"]*)"|'([^']*)')/i;
const CONTENT = /\bcontent\s*=\s*(?:"([^"]*)"|'([^']*)')/i;
/**
 * The digit limits keep codes within Unicode: at most 999999 in decimal and 0xfffff in hex, both
 * below 0x10ffff. A larger number would make String.fromCodePoint throw.
 */
const REFERENCE = /&(?:#(\d{1,6})|#x([\da-f]{1,5})|([a-z]{2,6}));/gi;
const NAMED = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', ' '],
]);

export function readPageHead(page: string, href: string): FetchedPreview | undefined {
  // Comments, scripts and styles go first, so that a "<meta" or "<title" written inside them is
  // not taken for a tag.
  let text = without(page, /<!--/g, /-->/g);
  text = without(text, /<script\b/gi, /<\/script>/gi);
  text = without(text, /<style\b/gi, /<\/style>/gi);
  const tags = metaTags(text);
  const title = cleanLine(
    metaContent(tags, ['og:title', 'twitter:title']) || titleElement(text),
    MAX_PREVIEW_TITLE,
  );
  if (!title) return undefined;
  const description = cleanLine(
    metaContent(tags, ['og:description', 'twitter:description', 'description']),
    MAX_PREVIEW_DESCRIPTION,
  );
  return { href, title, ...(description && { description }) };
}

/**
 * The pattern needs the g flag. Without it exec ignores lastIndex and finds the first match again,
 * and the loops below would not end.
 */
function find(pattern: RegExp, text: string, from: number): RegExpExecArray | null {
  pattern.lastIndex = from;
  return pattern.exec(text);
}

/**
 * Removes each stretch from an opening to its closing. An unclosed opening and the rest are kept.
 */
function without(text: string, opening: RegExp, closing: RegExp): string {
  const kept: string[] = [];
  let from = 0;
  for (;;) {
    const start = find(opening, text, from);
    const end = start && find(closing, text, start.index + start[0].length);
    // Stopping at the first unclosed opening also avoids searching the rest again for each later
    // opening.
    if (!end) break;
    kept.push(text.slice(from, start.index));
    from = end.index + end[0].length;
  }
  return kept.join('') + text.slice(from);
}

function metaTags(text: string): MetaTag[] {
  const tags: MetaTag[] = [];
  const opening = /<meta\b/gi;
  for (let start = find(opening, text, 0); start; start = find(opening, text, opening.lastIndex)) {
    const end = text.indexOf('>', start.index);
    if (end < 0) break;
    const tag = text.slice(start.index, end);
    const name = attribute(NAME, tag);
    if (name) tags.push({ name: name.toLowerCase(), content: attribute(CONTENT, tag) });
    // The next search starts behind this tag.
    opening.lastIndex = end;
  }
  return tags;
}

function attribute(pattern: RegExp, tag: string): string {
  const match = pattern.exec(tag);
  return match?.[1] ?? match?.[2] ?? '';
}

function metaContent(tags: MetaTag[], names: string[]): string {
  // The order of names outranks the order in the page: an og:title wins over an earlier
  // twitter:title. Values that are empty after cleaning are passed over.
  for (const name of names) {
    for (const tag of tags) {
      const content = tag.name === name ? cleanLine(decodeReferences(tag.content), MAX_META) : '';
      if (content) return content;
    }
  }
  return '';
}

function titleElement(text: string): string {
  const start = find(/<title\b/gi, text, 0);
  // A missing ">" gives -1 + 1 = 0, which the next line reads as no title.
  const from = start ? text.indexOf('>', start.index) + 1 : 0;
  const end = from > 0 && find(/<\/title>/gi, text, from);
  return end ? decodeReferences(text.slice(from, end.index)) : '';
}

function decodeReferences(text: string): string {
  // A single pass, so "&amp;lt;" becomes "&lt;" and is not decoded again.
  return text.replace(REFERENCE, (written, decimal?: string, hex?: string, name?: string) => {
    if (name) return NAMED.get(name.toLowerCase()) ?? written;
    const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex!, 16);
    if (code === 0) return written;
    // Half of a surrogate pair is no character by itself, so U+FFFD takes its place.
    const isHalfCharacter = code >= 0xd800 && code <= 0xdfff;
    return isHalfCharacter ? '\ufffd' : String.fromCodePoint(code);
  });
}
