/**
 * What follows once the texts of accepted devices have been tried: their senders are told what stays
 * locked, and the attachments of those that have opened are stored.
 */
import { isAbortError, isFinalRefusal, isTransient } from '#/base/errors';
import type { DeviceRef } from '#/crypto/types';
import { mediaKeeper, NotKeptError } from '#/engine/device/mediaKeeper';
import type { Engine } from '#/engine/types';
import { reportableRow } from '#/store/unopenedMessages';
import { type Attempt, type SentRows, showNewest } from './openLocked';
import { storeReasons } from './retryLocked';

/** The devices whose keys in the directory still differ from the ones this device trusts. */
async function keysStillChanged({ enc, devices, work, check }: Attempt): Promise<DeviceRef[]> {
  const changed: DeviceRef[] = [];
  for (const userId of new Set(devices.map((device) => device.userId))) {
    try {
      const safety = await enc.safety(userId, work.signal, check);
      if (safety.state === 'changed') changed.push(...safety.changed);
    } catch (error) {
      // If the directory can't be read, this user's keys count as unchanged.
      if (isAbortError(error)) throw error;
    }
  }
  return changed;
}

export async function reportLocked(engine: Engine, sent: readonly SentRows[], attempt: Attempt) {
  const left = sent.filter(({ locked, failed }) => locked.length + failed.length > 0);
  if (left.length === 0) return;
  const waiting = await keysStillChanged(attempt);
  for (const { chatId, locked, failed } of left) {
    const rows = await storeReasons(chatId, [...locked, ...failed], waiting, attempt);
    attempt.check();
    for (const row of rows) {
      if (!reportableRow(row, attempt.work.me)) continue;
      const device = { userId: row.senderId, deviceId: row.fromDevice! };
      engine.unopened.note(chatId, row.id, device);
    }
    await showNewest(engine, chatId, attempt);
  }
  engine.kickPass();
}

/** If some could be stored later, it rejects after it has tried all. */
export async function keepFiles(sent: readonly SentRows[], { store, work, check }: Attempt) {
  let unanswered: unknown;
  let unkept: unknown;
  let failed: unknown;
  /** The device had no room for a file of this size. */
  let tooLarge = Number.POSITIVE_INFINITY;
  // Newest first, because a pull may be downloading the same attachments from the other end.
  const rows = sent.flatMap(({ chatId, files }) =>
    files.toReversed().map((row) => ({ chatId, row })),
  );
  for (const { chatId, row } of rows) {
    const size = row.media?.size ?? 0;
    let isDownloaded = false;
    // Not called for a file whose sealed copy is here.
    const download = async (id: string) => {
      if (unanswered !== undefined || size >= tooLarge) throw unanswered ?? unkept;
      isDownloaded = true;
      return work.api.mediaRaw(id, work.signal);
    };
    check();
    const keep = mediaKeeper(chatId, store, download, work.signal);
    await keep(row).catch((error) => {
      if (isAbortError(error)) throw error;
      if (error instanceof NotKeptError) {
        // Without a download it can be tried again soon.
        unkept = isDownloaded ? error : (unkept ?? error.cause);
        if (isDownloaded) tooLarge = size;
      } else if (isTransient(error)) unanswered ??= error;
      // The store has failed, or the sign-in was refused. Others may still load. A file that the server
      // refuses for good is given up; the user can still try to open it.
      else if (!isFinalRefusal(error)) failed ??= error;
    });
  }
  check();
  const failure = unkept ?? unanswered ?? failed;
  if (failure) throw failure;
}
