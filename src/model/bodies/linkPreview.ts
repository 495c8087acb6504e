/**
 * A link preview is appended to the message body, so it is stored, encrypted and forwarded with the
 * text. Receivers don't trust it: its link must appear in the text.
 */

import { parseRecord } from '#/base/json';
import { codePointCount, MAX_BODY } from '#/model/chats/limits';
import type { LinkPreview } from '#/model/records';
import { cleanLine } from '#/model/text/cleanText';
import { parseLink, splitLinks } from '#/model/text/links';

export const PREVIEW_MARKER = '\n\u0001qm-lp:';
export const MAX_PREVIEW_TITLE = 120;
export const MAX_PREVIEW_DESCRIPTION = 200;

/** What was read from the page. */
export type FetchedPreview = Omit<LinkPreview, 'host'>;

const PRIVATE_HOST = /^(?:\d+\.){3}\d+$|:|^[^.]*$|\.(?:local|internal|lan|home|test|localhost)$/;

/** Returns only the text when the preview would make the message too long. */
export function withPreview(text: string, preview?: FetchedPreview, max = MAX_BODY): string {
  if (!preview) return text;
  const { href: u, title: t, description: d } = preview;
  const body = text + PREVIEW_MARKER + JSON.stringify({ u, t, ...(d && { d }) });
  return codePointCount(body) > max ? text : body;
}

/** The text ends at the marker, even if what follows is not a valid preview. */
export function splitPreview(body: string): { text: string; preview?: LinkPreview } {
  const end = body.lastIndexOf(PREVIEW_MARKER);
  if (end < 0) return { text: body };
  const text = body.slice(0, end);
  const preview = readPreview(text, body.slice(end + PREVIEW_MARKER.length));
  return preview ? { text, preview } : { text };
}

function readPreview(text: string, json: string): LinkPreview | undefined {
  const record = parseRecord(json);
  if (typeof record?.u !== 'string' || typeof record.t !== 'string') return undefined;
  const link = parseLink(record.u);
  const title = cleanLine(record.t, MAX_PREVIEW_TITLE);
  if (!link || !title) return undefined;
  if (!splitLinks(text).some((segment) => segment.link?.href === link.href)) return undefined;
  const description =
    typeof record.d === 'string' ? cleanLine(record.d, MAX_PREVIEW_DESCRIPTION) : '';
  return { ...link, title, ...(description && { description }) };
}

/** An edited text keeps the preview that the message had, as long as its link stands in the text. */
export function keepPreview(text: string, preview?: FetchedPreview, max = MAX_BODY): string {
  const candidate = withPreview(text, preview, max);
  return splitPreview(candidate).preview ? candidate : text;
}

/** The new body of an edited message, or undefined when the text is unchanged. */
export function editedBody(oldBody: string, newText: string, max = MAX_BODY): string | undefined {
  const old = splitPreview(oldBody);
  const text = newText.trim();
  return text === old.text.trim() ? undefined : keepPreview(text, old.preview, max);
}

/** The first link to a public host. Previews of local network pages would leak private details. */
export function previewTarget(text: string): string | undefined {
  const isPublic = (host: string) => !PRIVATE_HOST.test(host);
  return splitLinks(text).find((segment) => segment.link && isPublic(segment.link.host))?.link
    ?.href;
}
