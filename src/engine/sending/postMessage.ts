/** Posts one message to the server: in plain text, or sealed for every device of the chat. */
import { ApiError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { isWaiting, type Wait, waitFor } from '#/base/wait';
import type { SealedCopy } from '#/crypto/types';
import { NotSynced, noEncryption, storeFailed } from '#/engine/chatErrors';
import type { OutgoingText, SendOwner } from '#/engine/queues.types';
import { sealAndSend } from '#/engine/sealed/sealAndSend';
import { sendTarget } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import { splitPreview } from '#/model/bodies/linkPreview';
import { decodePoll } from '#/model/bodies/pollBody';
import type { Conversation, KeptMessage } from '#/model/records';
import { mentionable, mentionedIds } from '#/model/text/mentions';

/**
 * Encryption was turned on, or the user was removed from the chat, and no pass has seen that yet. The
 * message then waits for the next pass, and perhaps for the user's return, instead of being left to
 * the user's retry, where later messages would overtake it.
 */
export function asNotSynced(engine: Engine, error: unknown): unknown {
  const isOutdated =
    error instanceof ApiError && (error.code === 'e2ee_required' || error.status === 404);
  if (!isOutdated) return error;
  engine.kickPass();
  return new NotSynced();
}

export function mentionsIn(chat: Conversation, text: string, meId: UserId, forwarded?: boolean) {
  if (chat.kind !== 'group' || forwarded) return undefined;
  return mentionedIds(splitPreview(text).text, mentionable(chat.members, meId));
}

const memberIds = ({ members }: Conversation) => members.map(({ userId }) => userId);

const SEALED_AHEAD_MS = 20_000;

export interface SealedAhead {
  copies: Promise<SealedCopy[]>;
  /** After it the text is sealed again, because members and keys may have changed. */
  lifetime: Wait;
}

/** Seals a text that will be posted soon. Returns undefined for a plain chat. */
export function sealAhead(engine: Engine, { chatId, text }: OutgoingText): SealedAhead | undefined {
  const chat = sendTarget(engine, chatId);
  const enc = engine.input.e2ee;
  if (!chat?.e2ee || !enc) return undefined;
  const copies = enc.seal(text, memberIds(chat));
  copies.catch(() => {
    // The post gets this failure. If there is none, it doesn't matter.
  });
  return { copies, lifetime: waitFor(SEALED_AHEAD_MS) };
}

interface SealedPost {
  sealedAhead?: SealedAhead;
  /** The text is sealed, and its post begins. */
  onPosting?(): void;
}

/** Returns the accepted message with its readable text, which the server's answer lacks. */
export async function sendSealedMessage(
  engine: Engine,
  chat: Conversation,
  { id, text, replyTo, forwarded, mediaId }: OutgoingText,
  owner: SendOwner,
  { sealedAhead, onPosting }: SealedPost = {},
): Promise<KeptMessage> {
  owner.check();
  const enc = engine.input.e2ee;
  if (!enc) throw noEncryption();
  const mayBePoll = !forwarded && !mediaId && chat.kind !== 'channel';
  const poll = mayBePoll ? decodePoll(text) : undefined;
  const summary = poll && { options: poll.options.length, multiple: poll.multiple };
  try {
    const answer = await sealAndSend({
      enc,
      userIds: memberIds(chat),
      text,
      sealedAhead: isWaiting(sealedAhead?.lifetime) ? sealedAhead?.copies : undefined,
      check: owner.check,
      post(copies) {
        onPosting?.();
        const { api } = owner;
        return api.sendSealed(chat.id, id, copies, replyTo, mediaId, false, forwarded, summary);
      },
    });
    const received = await engine.pins?.receive(engine.input.local ?? null, chat, [answer]);
    const [message = answer] = received ?? [];
    // A repeated post may find that the message was deleted in the meantime, or was accepted in plain
    // text before the chat became encrypted.
    const isSealed = message.enc && !message.deleted;
    return isSealed ? { ...answer, body: text, secure: true } : message;
  } catch (error) {
    if (error instanceof NotSynced) engine.kickPass();
    return storeFailed(error);
  }
}

export async function postText(
  engine: Engine,
  message: OutgoingText,
  owner: SendOwner,
  sealedPost?: SealedPost,
): Promise<KeptMessage> {
  const { id, chatId, text, replyTo, forwarded } = message;
  const chat = sendTarget(engine, chatId);
  if (!chat) throw new NotSynced();
  if (chat.e2ee) return sendSealedMessage(engine, chat, message, owner, sealedPost);
  const mentions = mentionsIn(chat, text, engine.input.meId!, forwarded);
  return owner.api.send(chatId, id, text, replyTo, undefined, forwarded, mentions);
}
