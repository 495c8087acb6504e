/**
 * Downloads the attachments of stored messages, a few at a time and beside the passes: no text waits
 * for a file. A later pass acknowledges the messages, after which the server may drop its copy.
 */
import type { ChatId } from '#/base/ids';
import { rateLimitMs } from '#/base/retry';
import { isWaiting } from '#/base/wait';
import { storedAt } from '#/engine/reactions/storedReactions';
import { holdFor, type SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { LocalStore } from '#/store/types';
import { recordFailure } from './deviceBackoff';
import { mediaKeeper, NotKeptError } from './mediaKeeper';
import type { Attachment } from './pulledChat';

/** Leaves most of the phone's five simultaneous requests to what the user waits for. */
const AT_ONCE = 2;
const LARGE_FILE = 4 * 1024 * 1024;

/** Several of these in memory at once could end the app, and both places would be taken for long. */
const isLarge = ({ message }: Attachment) => (message.media?.size ?? 0) > LARGE_FILE;

/**
 * The attachment to download now. Each chat's are loaded in order, so that after a failure the earlier
 * messages can be acknowledged. Chats that have failed least come first, so none keeps the others
 * waiting.
 */
function nextAttachment({ pulled, keeping, mediaFailures }: SyncRun) {
  const isLargeLoading = [...keeping.values()].some(isLarge);
  let next: { chatId: ChatId; attachment: Attachment; failures: number } | undefined;
  for (const [chatId, { attachments }] of pulled) {
    const [attachment] = attachments;
    const { count: failures = 0, wait } = mediaFailures.get(chatId) ?? {};
    if (!attachment || keeping.has(chatId) || isWaiting(wait)) continue;
    if (isLargeLoading && isLarge(attachment)) continue;
    if (!next || failures < next.failures) next = { chatId, attachment, failures };
  }
  return next;
}

async function keep(
  engine: Engine,
  run: SyncRun,
  store: LocalStore,
  chatId: ChatId,
  attachment: Attachment,
) {
  const { id, seq } = attachment.message;
  // The message may have been opened, deleted or cleared since it was pulled.
  const message = await storedAt(store, chatId, id, seq);
  if (message && !message.deleted) {
    const fetchRaw = (mediaId: string) => engine.input.api.mediaRaw(mediaId, run.signal);
    await mediaKeeper(chatId, store, fetchRaw, run.signal)(message);
  }
  // A pass may have pulled the chat again, or dropped it because the user has left it.
  const { attachments = [] } = run.pulled.get(chatId) ?? {};
  if (attachments[0] === attachment) attachments.shift();
  run.mediaFailures.delete(chatId);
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
  while (run.keeping.size < AT_ONCE && !run.signal.aborted && !isWaiting(run.retryHold.wait)) {
    const next = nextAttachment(run);
    if (!next) return;
    const { chatId, attachment } = next;
    run.keeping.set(chatId, attachment);
    keep(engine, run, store, chatId, attachment)
      .catch((error) => noteFailure(engine, run, chatId, error))
      .finally(() => {
        run.keeping.delete(chatId);
        keepAttachments(engine, run, store);
        // The next pass acknowledges what is complete.
        if (!run.signal.aborted && !run.keeping.has(chatId)) run.loop.wake();
      });
  }
}
