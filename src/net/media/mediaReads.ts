/**
 * Reads media from the local store, else from the encrypted disk cache, else from the server. Files
 * of encrypted chats are decrypted here with the key from their message.
 */
import { createSerial } from '#/base/serial';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import { concatBytes, fromUtf8, toB64, utf8 } from '#/crypto/bytes';
import { fileKeyOf } from '#/crypto/fileKeys';
import { openFile } from '#/crypto/sealedFile';
import { IMAGE_TYPES } from '#/model/chats/limits';
import type { AccountOperation, AccountRequests, Caller } from '#/net/http/accountRequests';
import type { LocalMedia, MediaApi, MediaCache, MediaSource } from '#/net/types';
import type { Fetch } from '#/platform/http.types';
import { type Content, mediaPath, previewBytes } from './mediaDownload';
import { createOpenedImages } from './openedImages';
import { createPictureQueue } from './pictureQueue';
import { createSharedDownloads } from './sharedDownloads';
import { sweepCache } from './sweepCache';

/** How long the server may take to answer; the file itself may take longer. */
const RAW_MS = 120_000;
const SHOWN_MS = 90_000;
const PREVIEWED_MS = 20_000;
const SWEEP_GAP_MS = 60_000;
const MAX_TYPE = 200;

const inlineUri = ({ type, bytes }: Content) => `data:${type};base64,${toB64(bytes)}`;

/** The type's length in one byte, the type, the media as the server sent them. */
function packEntry({ type, bytes }: Content): Uint8Array | null {
  const label = utf8(type.slice(0, MAX_TYPE));
  return label.length > 255 ? null : concatBytes(Uint8Array.of(label.length), label, bytes);
}

function unpackEntry(entry: Uint8Array | null): Content | null {
  if (!entry || entry.length <= 1) return null;
  const start = 1 + (entry[0] ?? 0);
  return { type: fromUtf8(entry.subarray(1, start)), bytes: entry.subarray(start) };
}

function opened(id: string, content: Content): Content {
  const file = fileKeyOf(id);
  return file ? { type: file.mime, bytes: openFile(content.bytes, file.key) } : content;
}

export function createMediaReads(baseUrl: string, requests: AccountRequests, stream?: Fetch) {
  const images = createOpenedImages(requests.scope);
  const downloads = createSharedDownloads(requests);
  const queue = createPictureQueue();
  let local: LocalMedia | null = null;
  let cache: MediaCache | null = null;
  let sweepGap = NO_WAIT;
  const inTurn = createSerial();

  /** A failing store counts as a miss, because the cache and the server are tried next. */
  const kept = async (id: string): Promise<Content | null> => {
    const found = await local?.getMedia(id).catch(() => null);
    return found ? { type: found.mime, bytes: found.bytes } : null;
  };

  async function download(operation: AccountOperation, id: string, timeoutMs: number) {
    const { type, bytes } = await downloads.read(id, timeoutMs, operation.signal);
    operation.check();
    return { type: fileKeyOf(id)?.mime ?? type, bytes };
  }

  const show = (operation: AccountOperation, id: string, content: Content) => {
    operation.check();
    return images.put(id, inlineUri(content));
  };

  /** `onDevice` is the device's own copy. */
  async function sourceWith(operation: AccountOperation, id: string, onDevice: Content | null) {
    if (onDevice && IMAGE_TYPES.includes(onDevice.type)) return show(operation, id, onDevice);
    if (fileKeyOf(id))
      return show(operation, id, opened(id, await download(operation, id, SHOWN_MS)));
    const token = await operation.token();
    return { uri: baseUrl + mediaPath(id), headers: { Authorization: `Bearer ${token}` } };
  }

  async function sourceOf(operation: AccountOperation, id: string): Promise<MediaSource> {
    const known = images.get(id);
    if (known) return known;
    const onDevice = await kept(id);
    operation.check();
    return sourceWith(operation, id, onDevice);
  }

  const cachedOf = async (id: string) => unpackEntry((await cache?.get(id)) ?? null);

  /** What needs no download. */
  async function pictureAtHand(operation: AccountOperation, id: string) {
    const known = images.get(id);
    if (known) return known;
    const onDevice = await kept(id);
    operation.check();
    if (onDevice) return sourceWith(operation, id, onDevice);
    const cached = await cachedOf(id);
    operation.check();
    return cached && show(operation, id, opened(id, cached));
  }

  async function downloadPicture(operation: AccountOperation, id: string) {
    const content = await download(operation, id, SHOWN_MS);
    const entry = /^(image|audio)\//.test(content.type) ? packEntry(content) : null;
    if (entry) void cache?.put(id, entry);
    return show(operation, id, opened(id, content));
  }

  async function sweep(caller: Caller) {
    if (cache) await sweepCache(caller, cache);
  }

  async function clearCache() {
    downloads.clear();
    // Entries that can't be deleted are encrypted, and the next clear or sweep removes them.
    await cache?.clear().catch(() => {});
  }

  return {
    /** Called when a message was deleted, because the cache may still hold its media. */
    noteDeletion(caller: Caller) {
      if (!cache || isWaiting(sweepGap)) return;
      sweepGap = waitFor(SWEEP_GAP_MS);
      void inTurn(() => sweep(caller));
    },
    reset() {
      local = null;
      void clearCache();
      images.clear();
    },
    calls: (caller: Caller): Omit<MediaApi, 'upload'> => ({
      mediaRaw: async (id, signal) =>
        caller.run(signal, async (operation) => {
          // A picture that has been on screen is in the cache, as the server sent it.
          const cached = images.get(id) && (await cachedOf(id));
          operation.check();
          return (cached ?? (await download(operation, id, RAW_MS))).bytes;
        }),
      mediaBytes: async (id, signal) =>
        caller.run(signal, async (operation) => {
          const onDevice = await kept(id);
          operation.check();
          return (onDevice ?? opened(id, await download(operation, id, RAW_MS))).bytes;
        }),
      mediaSource: async (id, signal) => caller.run(signal, (operation) => sourceOf(operation, id)),
      imageSource: async (id, signal, byUser) =>
        caller.run(signal, async (operation) => {
          if (!cache) return sourceOf(operation, id);
          const lookUp = () => pictureAtHand(operation, id);
          const read = async () => (await lookUp()) ?? downloadPicture(operation, id);
          if (byUser) return read();
          // Looked up again in its turn, because it may have arrived by another way meanwhile.
          return queue.run(id, operation.signal, lookUp, read);
        }),
      loadFirst: queue.loadFirst,
      cachedMediaSource: images.get,
      forgetMediaSource: images.forget,
      mediaPreviewBytes: async (id, limit, prefixAllowed, signal) =>
        caller.run(signal, async (operation) => {
          let stored = (await kept(id))?.bytes;
          // The start of a text comes sooner by itself, and so does the answer that a file is too large.
          const needsAll = !prefixAllowed || fileKeyOf(id);
          const largest = prefixAllowed ? undefined : limit;
          if (!stored && needsAll && downloads.isLoading(id, largest)) {
            stored = opened(id, await download(operation, id, PREVIEWED_MS)).bytes;
          }
          return previewBytes(operation, id, { limit, prefixAllowed, stored, stream });
        }),
      async isKept(id) {
        try {
          return local?.hasMedia ? await local.hasMedia(id) : Boolean(await kept(id));
        } catch {
          return false;
        }
      },
      isLoading: downloads.isLoading,
      setLocalMedia(source) {
        local = source;
      },
      setMediaCache(attached) {
        cache = attached;
      },
      sweepMediaCache: async () => inTurn(() => sweep(caller)),
      async clearMediaCache() {
        await clearCache();
      },
    }),
  };
}
