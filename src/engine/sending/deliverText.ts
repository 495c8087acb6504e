/**
 * Delivers one text: up to five attempts, all under the same message id, so that the server
 * recognises a repeat. While its own copy is being stored, the next text can be posted already.
 */
import { ApiError } from '#/base/errors';
import { E2EEError } from '#/crypto/E2EEError';
import { decodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import { isStoreFailure } from '#/engine/chatErrors';
import type { Outbox, OutboxItem, SendOwner } from '#/engine/queues.types';
import { untilPinIsRead } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import { sendRefusedText } from '#/model/chats/refusals';
import { keepOwnCopy } from './ownCopy';
import { markSent, setSendStatus } from './ownRows';
import { asNotSynced, postText, type SealedAhead } from './postMessage';

const ATTEMPTS = 5;

/**
 * - "done": sent, rejected for good, removed by the user, or the account has changed.
 * - "failed": an error that waiting doesn't cure, such as a 403.
 * - "unreachable": every attempt ended in a transient failure.
 * - "unstored": the same, and the last one was a failure of the store, which may be full.
 * - "stopped": a file that only the user's retry can send.
 */
export type DeliveryOutcome = 'done' | 'failed' | 'unreachable' | 'unstored' | 'stopped';

/** The text is resent automatically, and the later ones of its chat must wait for that. */
export const isResendDue = (outcome?: DeliveryOutcome): outcome is 'unreachable' | 'unstored' =>
  outcome === 'unreachable' || outcome === 'unstored';

export interface TextDelivery {
  readonly entry: OutboxItem;
  readonly owner: SendOwner;
  readonly outbox: Outbox;
  /** The outcome of the text before it. Own copies are stored in the order of the chat. */
  readonly previous?: Promise<DeliveryOutcome>;
  /** For the first attempt. */
  sealedAhead?: SealedAhead;
  onPosting(): void;
  /** The next text can be posted, because it can't overtake this one any more. */
  onAccepted(): void;
}

const refused = (error: unknown) =>
  error instanceof ApiError && (error.status === 400 || error.status === 413);

/** Downloads a file that an earlier start of the app uploaded, to keep the sender's own copy. */
async function uploadedFile(body: string, { api }: SendOwner) {
  const file = decodeFilePayload(body);
  // The server has accepted the message, so a failed download must not make it look unsent.
  const bytes = file && (await api.mediaRaw(file.id).catch(() => undefined));
  return bytes ? { mime: file.mime, bytes: openFile(bytes, file.key) } : undefined;
}

async function attempt(engine: Engine, delivery: TextDelivery): Promise<DeliveryOutcome> {
  const { entry, owner, outbox, sealedAhead, onPosting } = delivery;
  const { id, chatId, text, mediaId } = entry;
  delivery.sealedAhead = undefined;
  const answer = await postText(engine, entry, owner, { sealedAhead, onPosting });
  // The next text waits for this too, so that a failing store never lacks more than two texts that
  // the server has accepted.
  const before = await delivery.previous;
  owner.check();
  if (isResendDue(before)) return before;
  delivery.onAccepted();
  // Store before marking it as sent: nobody else can give this device the text of a sealed message.
  const readMedia = mediaId ? () => uploadedFile(text, owner) : undefined;
  await keepOwnCopy(engine, chatId, answer, owner.check, readMedia);
  owner.check();
  markSent(engine, chatId, id, answer.seq);
  await outbox.remove(id).catch(() => {
    // The leftover entry is posted again after a restart, and the server ignores the repeat.
  });
  engine.kickPass(chatId);
  return 'done';
}

async function reject(engine: Engine, { entry, outbox }: TextDelivery, error: unknown) {
  setSendStatus(engine, entry.chatId, [entry.id], 'failed', true);
  engine.notice(sendRefusedText(error));
  await outbox.reject(entry.id).catch(() => {
    // Without the mark the message is posted once more after a restart, and refused again.
  });
}

/** Never rejects. */
export async function deliverText(
  engine: Engine,
  delivery: TextDelivery,
): Promise<DeliveryOutcome> {
  const { owner, outbox } = delivery;
  const { id, chatId } = delivery.entry;
  const { holds } = engine.parts;
  const isRemoved = () => !outbox.entries().some((entry) => entry.id === id);
  let delay = 0;
  let outcome: DeliveryOutcome = 'unreachable';
  for (let n = 0; n < ATTEMPTS; n++) {
    try {
      if (!(await holds.waitHeld(owner, id, delay))) return 'failed';
      await untilPinIsRead(engine, chatId, owner.signal);
      return isRemoved() ? 'done' : await attempt(engine, delivery);
    } catch (error) {
      if (!owner.valid()) return 'done';
      if (error instanceof E2EEError) engine.input.onE2EEError?.(error, chatId);
      if (refused(error)) {
        await reject(engine, delivery, error);
        return 'done';
      }
      const next = holds.retryDelay(asNotSynced(engine, error), n, id);
      if (next === undefined) return 'failed';
      delay = next;
      outcome = isStoreFailure(error) ? 'unstored' : 'unreachable';
    }
  }
  return outcome;
}
