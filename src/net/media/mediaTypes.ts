/** Uploading, reading and caching media, as the app sees it. */
import type { ChatId } from '#/base/ids';
import type { MediaRecord } from '#/net/records';

/** How a screen loads one media item. */
export interface MediaSource {
  uri: string;
  headers: Record<string, string>;
}

/** Media that this device keeps itself, already opened. */
export interface LocalMedia {
  getMedia(id: string): Promise<{ mime: string; bytes: Uint8Array } | null | undefined>;
  hasMedia?(id: string): Promise<boolean>;
}

/** Sealed copies of media on disk. Reading and writing never fail. */
export interface MediaCache {
  get(id: string): Promise<Uint8Array | null>;
  put(id: string, bytes: Uint8Array): Promise<void>;
  ids(): Promise<string[]>;
  remove(ids: string[]): Promise<void>;
  clear(): Promise<void>;
}

/** Bytes in memory, or a file of this device that need not be read into it. */
export type UploadBody = Uint8Array | { uri: string };
export type OnProgress = (sentBytes: number, totalBytes: number) => void;

export interface MediaApi {
  upload(
    chat: ChatId,
    body: UploadBody,
    name: string,
    signal?: AbortSignal,
    onProgress?: OnProgress,
  ): Promise<MediaRecord>;
  /** As the server stores them: still sealed in encrypted chats. */
  mediaRaw(id: string, signal?: AbortSignal): Promise<Uint8Array>;
  mediaBytes(id: string, signal?: AbortSignal): Promise<Uint8Array>;
  mediaSource(id: string, signal?: AbortSignal): Promise<MediaSource>;
  /** Waits for its turn if it has to be downloaded, unless the user has asked for this picture. */
  imageSource(id: string, signal?: AbortSignal, byUser?: boolean): Promise<MediaSource>;
  /** Takes the pictures on screen, which are downloaded before the others that wait. */
  loadFirst(ids: string[]): void;
  /** Returns only what is already in memory, and never starts a download. */
  cachedMediaSource(id: string): MediaSource | null;
  /** Call this when the address failed to render, then request the source again. */
  forgetMediaSource(id: string, uri: string): void;
  /**
   * Reads at most `limit` + 1 bytes; the extra byte shows that the file is longer. Resolves to null
   * when the file is longer and can only be used in full.
   */
  mediaPreviewBytes(
    id: string,
    limit: number,
    prefixAllowed: boolean,
    signal?: AbortSignal,
  ): Promise<Uint8Array | null>;
  isKept(id: string): Promise<boolean>;
  /** Whether the whole file is being downloaded: who reads its bytes now joins that download. */
  isLoading(id: string): boolean;
  setLocalMedia(source: LocalMedia | null): void;
  setMediaCache(cache: MediaCache): void;
  /** Drops cached media that the server no longer serves; never fails. */
  sweepMediaCache(): Promise<void>;
  clearMediaCache(): Promise<void>;
}
