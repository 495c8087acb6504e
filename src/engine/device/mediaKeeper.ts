/**
 * Stores the attachments of pulled messages. If the message can't be opened yet, its file is stored
 * still sealed, under "locked:" plus the media id, so that it can be opened later.
 */
import { ApiError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { decodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import type { FilePayload } from '#/crypto/types';
import { storedAt } from '#/engine/reactions/storedReactions';
import type { KeptMessage, MessageMedia } from '#/model/records';
import type { KeptMedia, LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { readClearedThrough } from './checkpoints';

type FetchRaw = (mediaId: string) => Promise<Uint8Array>;

const lockedId = (mediaId: string) => `locked:${mediaId}`;

/** The device has no room for an attachment: trying again soon won't help. */
export class NotKeptError extends Error {
  override name = 'NotKeptError';
}

/** Undefined if the file is damaged or the key is wrong: retrying would never end. */
function openWith(bytes: Uint8Array, payload: FilePayload): Uint8Array | undefined {
  try {
    return openFile(bytes, payload.key);
  } catch {
    return undefined;
  }
}

export function mediaKeeper(
  chatId: ChatId,
  store: LocalStore,
  fetchRaw: FetchRaw,
  signal?: AbortSignal,
) {
  async function keep(message: KeptMessage, media: Omit<KeptMedia, 'seq' | 'createdAt'>) {
    const { id, seq, createdAt } = message;
    await withRows(chatId, async () => {
      if (seq <= (await readClearedThrough(store, chatId))) return;
      const now = await storedAt(store, chatId, id, seq);
      // The file of a message that was removed during the download would stay for good.
      if (!now || now.deleted || signal?.aborted) return;
      await store.putMedia(chatId, { ...media, seq, createdAt });
    });
  }

  async function keepLocked(message: KeptMessage, media: MessageMedia) {
    const mediaId = lockedId(media.id);
    if (!message.sealed || (await store.hasMedia(mediaId))) return;
    // The message was opened meanwhile, and its attachment is stored.
    if (await store.hasMedia(media.id)) return;
    const bytes = await fetchRaw(media.id);
    await keep(message, { mediaId, mime: 'application/octet-stream', bytes });
  }

  async function download(mediaId: string): Promise<Uint8Array | undefined> {
    try {
      return await fetchRaw(mediaId);
    } catch (error) {
      const isGone = error instanceof ApiError && (error.status === 404 || error.status === 410);
      if (isGone) return undefined;
      throw error;
    }
  }

  async function keepOpened(message: KeptMessage, media: MessageMedia) {
    const payload = message.enc ? decodeFilePayload(message.body) : null;
    if (message.enc && payload?.id !== media.id) return;
    if ((await store.chatOfMedia(media.id)) === chatId) return;
    // It may have arrived while its message was locked.
    const sealed = payload && (await store.getMedia(lockedId(media.id)));
    const raw = sealed?.bytes ?? (await download(media.id));
    const bytes = raw && payload ? openWith(raw, payload) : raw;
    if (!bytes) return;
    try {
      await keep(message, { mediaId: media.id, mime: payload?.mime ?? media.mime, bytes });
    } catch (error) {
      throw new NotKeptError('attachment not stored', { cause: error });
    }
  }

  return async (message: KeptMessage): Promise<void> => {
    const media = message.media;
    if (!media) return;
    if (message.enc && !message.secure)
      await keepLocked(message, media).catch(() => {
        // The sealed file is only a spare copy: it is downloaded when the message opens.
      });
    else await keepOpened(message, media);
  };
}
