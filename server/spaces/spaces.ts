/** Making, renaming and deleting spaces, and the list of all their routes. */

import { createChat, removeChat } from '../chats/membership';
import { changed } from '../core/events';
import { codePoints, collapseSpaces, oneOf, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { spaceOfOwner, spaceToManage } from './access';
import { linkRoutes } from './links';
import { spaceMemberRoutes } from './members';
import { moduleRoutes } from './modules/modules';
import { publicFormRoutes } from './publicForms';
import { updateRoster } from './roster';
import type { Space } from './types';
import { ledgerWebhookRoutes } from './webhooks/ledgerWebhook';
import { moduleWebhookRoutes } from './webhooks/moduleWebhook';

export const spaceRoutes = [
  route('POST /v1/spaces', create),
  route('PUT /v1/spaces/:space', (call) => {
    const { chat } = spaceToManage(call);
    chat.title = titleOf(call);
    changed(call.state, chat);
    return undefined;
  }),
  route('DELETE /v1/spaces/:space', (call) => {
    removeChat(call.state, spaceOfOwner(call).chat);
    return undefined;
  }),
  ...spaceMemberRoutes,
  ...linkRoutes,
  ...publicFormRoutes,
  ...moduleRoutes,
  ...moduleWebhookRoutes,
  ...ledgerWebhookRoutes,
];

function titleOf({ state, body }: Call): string {
  const title = collapseSpaces(text(body, 'title'));
  // An empty title is refused as well. Length is counted in code points, so an emoji made of one
  // code point counts as 1 although its `length` is 2.
  return title && codePoints(title) <= state.limits.titleCodePoints
    ? title
    : refuse('invalid_request');
}

function create(call: Call) {
  const { state, me, body } = call;
  // Title, type and limit are checked before `createChat`, so a refused request leaves no chat
  // behind.
  const title = titleOf(call);
  const type = oneOf(body, 'type', ['notes', 'ledger', 'draw', 'form']);
  // Ordinary chats have no `space` and drop out. A space that was handed over counts for its
  // present owner, and with a limit of 5 the sixth is refused.
  const owned = [...state.chats.values()].filter((chat) => chat.space?.ownerId === me.id);
  if (owned.length >= state.limits.spaces) refuse('space_limit');
  const space: Space = {
    type,
    ownerId: me.id,
    personal: new Map(),
    links: new Map(),
    noRoom: 0,
    publicForms: new Map(),
    modules: new Map(),
  };
  const chat = Object.assign(createChat(state, 'space', title), { space });
  // The space must be attached to the chat by now, because the roster is worked out from it. This
  // call gives the owner a place as a member.
  updateRoster(state, chat);
  return { id: chat.id };
}
