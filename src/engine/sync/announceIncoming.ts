/** Reports new messages of other people to the app, each once and not before its text can be shown. */
import type { ChatId } from '#/base/ids';
import { unseenControl } from '#/crypto/controls';
import { awaitsOpening } from '#/engine/device/sealedBacklog';
import { isOwnMessage } from '#/model/messages/messageRow';
import type { Conversation, KeptMessage } from '#/model/records';
import type { Pass } from './passState';
import { isHidden, shownChat } from './showRows';

function isIncoming(
  { engine, run }: Pass,
  chat: Conversation,
  last: KeptMessage | undefined,
): last is KeptMessage {
  const seen = engine.state.seenLastSeq.get(chat.id);
  // If the newest message is a hidden one, `last` is an older message that was already announced.
  if (!run.live || seen === undefined || !last || last.seq <= seen) return false;
  if (isHidden(engine, last) || unseenControl(last) || last.sealedErr === 'unsealed') return false;
  const isMessage = last.kind !== 'system' && last.kind !== 'op' && chat.kind !== 'space';
  return isMessage && !isOwnMessage(last, engine.input.meId!, chat);
}

/** The chat with the id `exceptId` is left to the next call. */
export function announceIncoming(pass: Pass, exceptId?: ChatId): void {
  const { engine, run, list } = pass;
  const { input, state, parts } = engine;
  for (const chat of list) {
    if (chat.id === exceptId) continue;
    const seen = state.seenLastSeq.get(chat.id);
    if (seen !== undefined && chat.lastSeq <= seen) continue;
    const conversation = shownChat(engine, chat);
    const last = chat.last ?? conversation.last;
    // An own message or a notice may have followed before the text could be opened.
    const message = isIncoming(pass, chat, last) ? last : run.unannounced.get(chat.id);
    if (seen !== undefined && awaitsOpening(engine, chat)) {
      if (message) run.unannounced.set(chat.id, message);
      continue;
    }
    run.unannounced.delete(chat.id);
    const isNew = isIncoming(pass, chat, message);
    // The stored message that the chat shows may be newer than the list.
    state.seenLastSeq.set(chat.id, Math.max(chat.lastSeq, isNew ? message.seq : 0));
    if (!isNew) continue;
    parts.typing.noteTyping(chat.id, message.senderId, false);
    input.onIncoming?.({ chatId: chat.id, message, conversation });
  }
}
