/**
 * Link detection, shared by bubbles, previews, link lists and menus so that they agree on where a
 * link ends and on its normalised address.
 */
export interface ParsedLink {
  /** http or https only. */
  href: string;
  /** Lower case, without port. */
  host: string;
}

/** A piece of a text; pieces joined give the text back. */
export interface LinkSegment {
  text: string;
  link?: ParsedLink;
}

const CANDIDATE = /\b(?:https?:\/\/|www\.)[^\s<>"'`]+/gi;
const LABEL = /^[a-z0-9_](?:[a-z0-9_-]{0,61}[a-z0-9_])?$/;
const SENTENCE_ENDS = '.,;:!?\u2019\u201d';
const BRACKETS = ['()', '[]', '{}'];

export function parseLink(text: string): ParsedLink | undefined {
  let url: URL;
  try {
    url = new URL(/^www\./i.test(text) ? `https://${text}` : text);
  } catch {
    return undefined;
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return undefined;
  if (url.username || url.password) return undefined;
  const host = url.hostname;
  return isHost(host) ? { href: url.href, host } : undefined;
}

function isHost(host: string): boolean {
  if (host.length > 253 || (!host.includes('.') && host !== 'localhost')) return false;
  return host.split('.').every((label) => LABEL.test(label));
}

/** Trailing punctuation and unmatched closing brackets are not part of the link. */
function linkEnd(candidate: string): number {
  const surplus = new Map(
    BRACKETS.map(([open, close]) => [close, count(candidate, close!) - count(candidate, open!)]),
  );
  let end = candidate.length;
  for (; end > 0; end--) {
    const last = candidate[end - 1]!;
    if (SENTENCE_ENDS.includes(last)) continue;
    const left = surplus.get(last) ?? 0;
    if (left <= 0) break;
    surplus.set(last, left - 1);
  }
  return end;
}

const count = (text: string, character: string) => text.split(character).length - 1;

export function splitLinks(text: string): LinkSegment[] {
  const segments: LinkSegment[] = [];
  let plainFrom = 0;
  for (const match of text.matchAll(CANDIDATE)) {
    const written = match[0].slice(0, linkEnd(match[0]));
    const link = parseLink(written);
    if (!link) continue;
    if (match.index > plainFrom) segments.push({ text: text.slice(plainFrom, match.index) });
    segments.push({ text: written, link });
    plainFrom = match.index + written.length;
  }
  if (plainFrom < text.length || segments.length === 0) {
    segments.push({ text: text.slice(plainFrom) });
  }
  return segments;
}

/** The link that a long press offers: the pressed one, else the first of the text. */
export function menuLink(text: string, href?: string): ParsedLink | undefined {
  const links = splitLinks(text).flatMap((segment) => segment.link ?? []);
  return links.find((link) => link.href === href) ?? links[0];
}
