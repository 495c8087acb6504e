/**
 * The keys of encrypted files whose messages were read since the account started, by media id, so
 * that a download can be opened wherever it is asked for. They are in memory only.
 */
export interface FileKeyEntry {
  /** Base64. */
  key: string;
  mime: string;
}

const entries = new Map<string, FileKeyEntry>();

export function rememberFileKey(mediaId: string, key: string, mime: string) {
  entries.set(mediaId, { key, mime });
}

/** The next account must not be able to open this one's files. */
export const forgetFileKeys = (): void => entries.clear();

export const fileKeyOf = (mediaId: string): FileKeyEntry | undefined => entries.get(mediaId);
