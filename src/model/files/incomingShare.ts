/** What another app shares into this one: text for the composer, pictures and videos, files. */
export interface SharedContent {
  text?: string | null;
  webUrl?: string | null;
  files?: readonly SharedContentFile[] | null;
}

/** As the phone hands it over; any field may be missing. */
export interface SharedContentFile {
  path?: string | null;
  mimeType?: string | null;
  fileName?: string | null;
  size?: number | null;
  width?: number | null;
  height?: number | null;
}

export interface SharedFile {
  uri: string;
  name: string;
  type: string;
  /** Bytes. */
  size: number;
  /** Pixels, 0 when unknown. */
  width: number;
  height: number;
}

export interface IncomingShare {
  text: string;
  /** For the review before sending. */
  media: SharedFile[];
  files: SharedFile[];
}

/** Returns no content when nothing usable was shared. Each list keeps its first `limit` files. */
export function incomingShare(
  content: SharedContent | null | undefined,
  limit: number,
): IncomingShare | undefined {
  const text = sharedText(content?.text?.trim() ?? '', content?.webUrl?.trim() ?? '');
  const all = (content?.files ?? []).flatMap((file) =>
    file.path ? sharedFile(file.path, file) : [],
  );
  const media = all.filter(isMedia).slice(0, limit);
  const files = all.filter((file) => !isMedia(file)).slice(0, limit);
  return text || media.length > 0 || files.length > 0 ? { text, media, files } : undefined;
}

function sharedText(text: string, address: string): string {
  if (!address || text.includes(address)) return text;
  return text ? `${text}\n${address}` : address;
}

const sharedFile = (path: string, file: SharedContentFile): SharedFile => ({
  uri: path.startsWith('/') ? `file://${path}` : path,
  name: file.fileName?.trim() || path.slice(path.lastIndexOf('/') + 1),
  type: file.mimeType?.toLowerCase() || 'application/octet-stream',
  size: file.size ?? 0,
  width: file.width ?? 0,
  height: file.height ?? 0,
});

const isMedia = ({ type }: SharedFile) =>
  type.startsWith('video/') || (type.startsWith('image/') && !type.startsWith('image/svg'));

export function draftWithShared(draft: string, text: string): string {
  if (!text) return draft;
  return draft.trim() ? `${draft.trimEnd()}\n${text}` : text;
}
