/** A user's personal settings for a chat. Other members are not notified. */
import { notify } from '../core/events';
import { flag } from '../core/input';
import { type Call, route } from '../core/routes';
import type { Member } from '../types';
import { chatOf } from './membership';

/**
 * Stores what one member wants for a chat: muted, archived, pinned or hidden. The routes turn the
 * body into a partial member record, and choose merges it into the caller's own entry. Hiding
 * takes no flag, so this route can't undo it.
 */
export const ownChoiceRoutes = [
  route('PUT /v1/conversations/:chat/mute', (call) =>
    choose(call, { muted: flag(call.body, 'muted') }),
  ),
  route('PUT /v1/conversations/:chat/archive', (call) =>
    choose(call, { archived: flag(call.body, 'archived') }),
  ),
  route('PUT /v1/conversations/:chat/chat-pin', (call) =>
    choose(call, { pinned: flag(call.body, 'pinned') }),
  ),
  route('PUT /v1/conversations/:chat/hide', (call) => choose(call, { hidden: true })),
];

/**
 * chatOf returns the live record from the chat's member map, so assigning to it is the whole
 * update. The event goes to the caller's id even if the value was the same as before.
 */
function choose(call: Call, choice: Partial<Member>) {
  const { chat, member } = chatOf(call);
  Object.assign(member, choice);
  notify(call.state, [call.me.id], { name: 'conv', data: { c: chat.id } });
  return undefined;
}
