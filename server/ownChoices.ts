/** What a user chooses for a chat in their own list. Nobody else hears of it. */
import { tell } from './events';
import { flag } from './input';
import { chatOf } from './membership';
import { type Call, route } from './routes';
import type { Member } from './types';

/**
 * The first three take a flag, so the same route also undoes the choice. Hiding reads no body and
 * can't be undone here.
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

function choose(call: Call, choice: Partial<Member>) {
  const { chat, member } = chatOf(call);
  // Changes the stored member in place. Fields outside the choice keep their values, so archiving
  // a muted chat leaves it muted.
  Object.assign(member, choice);
  tell(call.state, [call.me.id], { name: 'conv', data: { c: chat.id } });
  return undefined;
}
