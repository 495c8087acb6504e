/** Fetches, opens and checks a share, and stores its lines apart from the chat's own messages. */
import type { GroupHistoryAccess } from '#/backup/types';
import { ApiError } from '#/base/errors';
import { perOwner } from '#/base/perOwner';
import { fromB64, fromUtf8 } from '#/crypto/bytes';
import { E2EEError } from '#/crypto/E2EEError';
import { openFile } from '#/crypto/sealedFile';
import { keepGroupHistory, stillAllowed } from '#/engine/history/sharedHistory';
import type { Conversation } from '#/model/records';
import type { GroupHistoryShare } from '#/net/types';
import { GroupHistoryError } from './GroupHistoryError';
import { asMessage, type HistoryKeyEnvelope, MAX_LINES } from './shareFormat';

export interface TakeOptions extends Pick<GroupHistoryAccess, 'api' | 'e2ee' | 'store' | 'meId'> {
  share: GroupHistoryShare;
  chat: Conversation;
  serverNow: number;
}

/**
 * An account's opened envelopes by share id. A sealed copy opens only once, so without them a take
 * that fails after the opening could never be repeated.
 */
const envelopesOf = perOwner(() => new Map<string, string>());

async function openEnvelope({ e2ee, store, share }: TakeOptions, fetched: GroupHistoryShare) {
  const { fromUser, fromDevice = '', key = '' } = fetched;
  const envelopes = envelopesOf(store);
  const text =
    envelopes.get(share.id) ?? (await e2ee.open({ userId: fromUser, deviceId: fromDevice }, key));
  envelopes.set(share.id, text);
  return JSON.parse(text) as HistoryKeyEnvelope;
}

async function openLines(options: TakeOptions, fetched: GroupHistoryShare) {
  const { chat, meId, serverNow } = options;
  const envelope = await openEnvelope(options, fetched);
  const isForThisShare =
    envelope.v === 1 &&
    envelope.chat === fetched.conversationId &&
    envelope.chat === chat.id &&
    envelope.from === fetched.fromUser &&
    envelope.to === meId;
  if (!isForThisShare) throw new GroupHistoryError('unreadable');
  const list: unknown = JSON.parse(
    fromUtf8(openFile(fromB64(fetched.payload ?? ''), envelope.key)),
  );
  if (!Array.isArray(list)) throw new GroupHistoryError('unreadable');
  return list
    .slice(-MAX_LINES)
    .flatMap((line) => asMessage(line) ?? [])
    .filter((line) => stillAllowed(line, chat, serverNow));
}

/** Deletes a share on the server, after it was taken or to decline it. */
export async function dropShare({ api, store }: Pick<TakeOptions, 'api' | 'store'>, id: string) {
  await api.dropHistoryShare(id);
  envelopesOf(store).delete(id);
}

/** Resolves to the number of lines kept. After a failure the share can be taken again. */
export async function takeGroupHistory(options: TakeOptions): Promise<number> {
  const { api, store, share, chat } = options;
  const fetched = await api.historyShare(share.id).catch((error) => {
    throw error instanceof ApiError && error.status === 404 ? new GroupHistoryError('gone') : error;
  });
  const msgs = await openLines(options, fetched).catch((error) => {
    const hasKeyChanged = error instanceof E2EEError && error.code === 'key_changed';
    throw new GroupHistoryError(hasKeyChanged ? 'key_changed' : 'unreadable');
  });
  const block = { from: fetched.fromUser, at: fetched.createdAt ?? '', msgs };
  await keepGroupHistory(store, chat.id, block);
  await dropShare(options, share.id).catch(() => {
    // The history is stored, and the server lets the share expire.
  });
  return msgs.length;
}
