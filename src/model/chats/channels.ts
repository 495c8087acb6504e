/** A channel is a chat in which only its admins post. */
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow } from '#/model/records';
import { refusalOf } from './refusals';

export const isChannelReader = (chat: ChatRow) =>
  chat.type === 'channel' && !chat.admins?.includes('me');

/** Whether the user owns the channel and is its only admin, in which case leaving deletes it. */
export const leavingEndsChannel = (chat: ChatRow) =>
  chat.type === 'channel' &&
  chat.owner === 'me' &&
  (chat.admins ?? []).every((admin) => admin === 'me');

export function channelErrorKey(error: unknown): TextKey {
  const { code } = refusalOf(error);
  if (code === 'channel_not_allowed') return 'shared.channel.notAllowed';
  return code === 'channel_limit' ? 'shared.channel.limit' : 'shared.channel.failed';
}
