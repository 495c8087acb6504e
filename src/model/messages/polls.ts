/** The rules around votes; the votes themselves are stored on the server. */
import type { t as translate } from '#/i18n/t';
import { refusalOf } from '#/model/chats/refusals';
import type { ChatRow, MessageRow } from '#/model/records';

/** Results are fetched only for this many of a chat's newest polls. */
export const MAX_POLL_IDS = 50;

export interface OwnVote {
  /** Indexes of the chosen options. */
  mine: readonly number[];
  multiple: boolean;
}

export const canCreatePoll = (chat: ChatRow) =>
  chat.type !== 'channel' && Boolean(chat.live && !chat.frozen && !chat.blocked && !chat.removed);

export const pollPrivacyKey = (chat: Pick<ChatRow, 'type'>) =>
  chat.type === 'private' ? 'shared.poll.two' : 'shared.poll.anonymous';

export const pollIds = (messages: readonly MessageRow[]) =>
  messages
    .filter(({ kind, seq, deleted }) => kind === 'poll' && seq && !deleted)
    .slice(-MAX_POLL_IDS)
    .map(({ id }) => id);

/** The user's choices after a tap; a second tap on an option takes it back. */
export function withVote({ mine, multiple }: OwnVote, option: number): number[] {
  if (mine.includes(option)) return mine.filter((chosen) => chosen !== option);
  return multiple ? [...mine, option].sort((a, b) => a - b) : [option];
}

export const pollPercent = (votes: number, voters: number) =>
  voters > 0 ? Math.min(100, Math.round((votes * 100) / voters)) : 0;

export function pollVoteError(error: unknown, t: typeof translate): string {
  const { code, status } = refusalOf(error);
  if (code === 'poll_closed') return t('shared.poll.closed');
  if (code === 'group_frozen') return t('shared.group.frozen');
  return t(status === 404 ? 'shared.poll.gone' : 'shared.poll.failed');
}
