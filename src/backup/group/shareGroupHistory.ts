/** Seals recent messages for one member who joined later, and leaves them on the server. */
import type { GroupHistoryAccess } from '#/backup/types';
import { ApiError } from '#/base/errors';
import { toB64, utf8 } from '#/crypto/bytes';
import { E2EEError } from '#/crypto/E2EEError';
import { sealFile } from '#/crypto/sealedFile';
import type { HistoryLine } from '#/engine/history/sharedHistory';
import type { GroupHistoryCandidate } from '#/net/types';
import type { PinnedConversation } from '#/store/types';
import { GroupHistoryError } from './GroupHistoryError';
import { type GatherOptions, gatherForShare } from './gatherForShare';
import type { HistoryKeyEnvelope } from './shareFormat';

/**
 * Applies to the sealed bytes. The payload is sent as Base64, which is a third longer: 1,048,576
 * bytes become 1,398,104 characters.
 */
const MAX_PAYLOAD_BYTES = 1024 * 1024;

export interface ShareOptions
  extends Pick<GroupHistoryAccess, 'api' | 'e2ee' | 'store' | 'meId'>,
    Omit<GatherOptions, 'before'> {
  chat: PinnedConversation;
  to: GroupHistoryCandidate;
}

/** Drops the oldest quarter until the rest fits. */
function sealLines(lines: HistoryLine[]): { data: Uint8Array; key: string; count: number } {
  const sealed = sealFile(utf8(JSON.stringify(lines)));
  // Rounding up drops at least one line each time, so this ends: 100 lines become 75, then 56,
  // then 42. A single line is sent whatever its size. Each round seals anew, so `data`, `key` and
  // `count` always belong together.
  return sealed.data.length > MAX_PAYLOAD_BYTES && lines.length > 1
    ? sealLines(lines.slice(Math.ceil(lines.length / 4)))
    : { ...sealed, count: lines.length };
}

/**
 * Turns failures of sealing and uploading into errors the screens can explain. Anything it doesn't
 * recognise is passed on unchanged.
 */
function asShareError(error: unknown): unknown {
  if (error instanceof E2EEError) {
    return new GroupHistoryError(error.code === 'key_changed' ? 'key_changed' : 'no_keys');
  }
  const status = error instanceof ApiError ? error.status : undefined;
  if (status === 403) return new GroupHistoryError('refused');
  return status === 429 || status === 413 ? new GroupHistoryError('limit') : error;
}

/** Resolves to the number of lines sent. */
export async function shareGroupHistory(options: ShareOptions): Promise<number> {
  const { api, e2ee, store, chat, to, meId } = options;
  const { userId } = to;
  if (to.devices.length === 0) throw new GroupHistoryError('no_keys');
  const lines = await gatherForShare(api, store, chat, { ...options, before: to.joinedAt });
  if (lines.length === 0) throw new GroupHistoryError('nothing');

  const { data, key, count } = sealLines(lines);
  const envelope: HistoryKeyEnvelope = { v: 1, key, chat: chat.id, from: meId, to: userId };
  // Gathering stays outside, so its errors reach the caller as they are and a 403 from loading
  // messages isn't reported as `refused`.
  try {
    const devices = to.devices.map((deviceId) => ({ userId, deviceId }));
    const copies = await e2ee.seal(JSON.stringify(envelope), [userId], devices);
    // Only copies for the recipient are uploaded, whatever else sealing returns.
    const keys = copies
      .filter((copy) => copy.userId === userId)
      .map(({ deviceId, body }) => ({ deviceId, body }));
    // `count` is the number left after `sealLines` made its cuts, which can be lower than the
    // number gathered.
    await api.shareHistory(chat.id, { to: userId, count, payload: toB64(data), keys });
    return count;
  } catch (error) {
    throw asShareError(error);
  }
}
