/** Decides whether a new message makes a sound while the app is open. */
import type { ChatId, UserId } from '#/base/ids';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import type { IncomingMessage } from '#/engine/liveChats.types';
import { mentionable, namesPerson } from '#/model/text/mentions';

const MIN_GAP_MS = 1500;

export interface MessageSoundOptions {
  userId: UserId;
  /** The app is in front, no call is current and another chat is open, or none. */
  isAudible(chatId: ChatId): boolean;
  play(): void;
}

export function createMessageSound({ userId, isAudible, play }: MessageSoundOptions) {
  let gap = NO_WAIT;
  return ({ chatId, conversation, message }: IncomingMessage): void => {
    if (!isAudible(chatId) || isWaiting(gap)) return;
    const { muted, kind, members } = conversation;
    const namesUser = () => namesPerson(message.body ?? '', mentionable(members, ''), userId);
    if (muted && !(kind === 'group' && namesUser())) return;
    gap = waitFor(MIN_GAP_MS);
    play();
  };
}
