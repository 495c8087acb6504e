/** Finds the space of a request and checks the caller's role. Every route of spaces starts here. */

import { isAdmin } from '../chats/membership';
import { refuse } from '../core/refusal';
import type { Call } from '../core/routes';
import type { Chat, Member } from '../types';
import type { Space } from './types';

export type SpaceChat = Chat & { space: Space };

export interface SpaceAccess {
  chat: SpaceChat;
  member: Member;
}

export const isSpace = (chat: Chat | undefined): chat is SpaceChat => chat?.space !== undefined;

/** The space named in the path, if the caller is a member. Others can't tell that it exists. */
export function spaceOf({ state, me, ids }: Call): SpaceAccess {
  const chat = state.chats.get(ids.space ?? '');
  const member = chat?.members.get(me.id);
  return isSpace(chat) && member ? { chat, member } : refuse('not_found');
}

/** For its owner and admins. */
export function spaceToManage(call: Call): SpaceAccess {
  const found = spaceOf(call);
  if (!isAdmin(found.member)) refuse('forbidden');
  if (found.chat.frozen) refuse('group_frozen');
  return found;
}

export function spaceOfOwner(call: Call): SpaceAccess {
  const found = spaceToManage(call);
  return found.member.role === 'owner' ? found : refuse('forbidden');
}
