/** Decides whether a new message makes a sound while the app is open. */
import type { IncomingMessage } from '#/engine/liveChats.types';
import { mentionable, namesPerson } from '#/model/text/mentions';

const MIN_GAP_MS = 1500;

export interface MessageSoundOptions {
  userId: string;
  /** The app is in front, no call is current and another chat is open, or none. */
  isAudible(chatId: string): boolean;
  play(): void;
}

export function createMessageSound({ userId, isAudible, play }: MessageSoundOptions) {
  let playedAt = Number.NEGATIVE_INFINITY;
  return ({ chatId, conversation, message }: IncomingMessage): void => {
    if (!isAudible(chatId) || Math.abs(Date.now() - playedAt) < MIN_GAP_MS) return;
    const { muted, kind, members } = conversation;
    const namesUser = () => namesPerson(message.body ?? '', mentionable(members, ''), userId);
    if (muted && !(kind === 'group' && namesUser())) return;
    playedAt = Date.now();
    play();
  };
}
