/**
 * Downloads the attachments of stored messages, a few chats at a time and beside the passes: no text
 * waits for a file. A later pass acknowledges the messages, after which the server may drop its copy.
 */
import type { ChatId } from '#/base/ids';
import { rateLimitMs } from '#/base/retry';
import { isWaiting } from '#/base/wait';
import { storedAt } from '#/engine/reactions/storedReactions';
import { holdFor, type SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { recordFailure } from './deviceBackoff';
import { mediaKeeper, NotKeptError } from './mediaKeeper';

/** Leaves most of the phone's five simultaneous requests to what the user waits for. */
const CHATS_AT_ONCE = 2;
const LARGE_FILE = 4 * 1024 * 1024;

/** In order, so that after a failure the earlier messages can be acknowledged. */
async function keepChat(engine: Engine, run: SyncRun, store: LocalStore, chatId: ChatId) {
  const fetchRaw = (id: string) => engine.input.api.mediaRaw(id, run.signal);
  const keep = mediaKeeper(chatId, store, fetchRaw, run.signal);
  const isLarge = ({ media }: KeptMessage) => (media?.size ?? 0) > LARGE_FILE;
  while (!run.signal.aborted && !isWaiting(run.retryHold.wait)) {
    // A pass may have pulled the chat again, or dropped it because the user has left it.
    const { attachments = [] } = run.pulled.get(chatId) ?? {};
    const [next] = attachments;
    if (!next) return;
    // The message may have been opened, deleted or cleared since it was pulled.
    const message = await storedAt(store, chatId, next.message.id, next.message.seq);
    if (message && !message.deleted) {
      await (isLarge(message) ? run.largeFiles(() => keep(message)) : keep(message));
    }
    if (attachments[0] === next) attachments.shift();
    run.mediaFailures.delete(chatId);
  }
}

function noteFailure(engine: Engine, run: SyncRun, chatId: ChatId, error: unknown) {
  if (run.signal.aborted) return;
  recordFailure(run.mediaFailures, chatId, error);
  if (rateLimitMs(error) > 0) holdFor(run, error);
  if (!(error instanceof NotKeptError) || run.notKeptShown) return;
  run.notKeptShown = true;
  engine.notice(t('shared.file.notKept'));
}

/** Starts what can be downloaded now. A failed chat waits, without holding up the others. */
export function keepAttachments(engine: Engine, run: SyncRun, store: LocalStore): void {
  for (const [id, { attachments }] of run.pulled) {
    if (run.signal.aborted || run.keeping.size >= CHATS_AT_ONCE) return;
    const isDue = attachments.length > 0 && !isWaiting(run.mediaFailures.get(id)?.wait);
    if (!isDue || run.keeping.has(id)) continue;
    run.keeping.add(id);
    keepChat(engine, run, store, id)
      .catch((error) => noteFailure(engine, run, id, error))
      .finally(() => {
        run.keeping.delete(id);
        // The next pass acknowledges what is complete, and starts the chats that are left.
        if (!run.signal.aborted) run.loop.wake();
      });
  }
}
