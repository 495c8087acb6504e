/**
 * The preview of a link rides behind the message text, inside the same body, and is stored, sealed
 * and forwarded with it. A reader trusts none of it: the link must stand in the text.
 */

import { codePointCount, MAX_BODY } from '#/model/chats/limits';
import type { LinkPreview } from '#/model/records';
import { cleanLine } from '#/model/text/cleanText';
import { parseLink, splitLinks } from '#/model/text/links';
import { readRecord } from './markerBody';

export const PREVIEW_MARKER = '\n\u0001qm-lp:';
export const MAX_PREVIEW_TITLE = 120;
export const MAX_PREVIEW_DESCRIPTION = 200;

/** What was read from the page. */
export type FetchedPreview = Omit<LinkPreview, 'host'>;

const PRIVATE_HOST = /^(?:\d+\.){3}\d+$|:|^[^.]*$|\.(?:local|internal|lan|home|test|localhost)$/;

/** The text alone when both together would be too long for one message. */
export function withPreview(text: string, preview?: FetchedPreview, max = MAX_BODY): string {
  if (!preview) return text;
  const { href: u, title: t, description: d } = preview;
  const body = text + PREVIEW_MARKER + JSON.stringify({ u, t, ...(d && { d }) });
  return codePointCount(body) > max ? text : body;
}

/** The marker always ends the text, whatever stands behind it. */
export function splitPreview(body: string): { text: string; preview?: LinkPreview } {
  const end = body.lastIndexOf(PREVIEW_MARKER);
  if (end < 0) return { text: body };
  const text = body.slice(0, end);
  const preview = readPreview(text, body.slice(end + PREVIEW_MARKER.length));
  return preview ? { text, preview } : { text };
}

function readPreview(text: string, json: string): LinkPreview | undefined {
  const record = readRecord(json);
  if (typeof record?.u !== 'string' || typeof record.t !== 'string') return undefined;
  const link = parseLink(record.u);
  const title = cleanLine(record.t, MAX_PREVIEW_TITLE);
  if (!link || !title) return undefined;
  if (!splitLinks(text).some((segment) => segment.link?.href === link.href)) return undefined;
  const description =
    typeof record.d === 'string' ? cleanLine(record.d, MAX_PREVIEW_DESCRIPTION) : '';
  return { ...link, title, ...(description && { description }) };
}

/** The new body of an edited message, nothing when its text stays. */
export function editedBody(oldBody: string, newText: string, max = MAX_BODY): string | undefined {
  const old = splitPreview(oldBody);
  const text = newText.trim();
  if (text === old.text.trim()) return undefined;
  const candidate = withPreview(text, old.preview, max);
  return splitPreview(candidate).preview ? candidate : text;
}

/** The first link whose page anybody could open; names of local networks tell too much. */
export function previewTarget(text: string): string | undefined {
  const isPublic = (host: string) => !PRIVATE_HOST.test(host);
  return splitLinks(text).find((segment) => segment.link && isPublic(segment.link.host))?.link
    ?.href;
}
