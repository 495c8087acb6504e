/** Incoming webhooks: secret addresses through which outside systems post into a group. */
import { createAccount } from '../account/accounts';
import { checkMayAddMembers } from '../chats/members';
import { addMember, chatOf, dismissMember } from '../chats/membership';
import { iso } from '../chats/views';
import { changed } from '../core/events';
import { secret, serverId } from '../core/ids';
import { refuse } from '../core/refusal';
import { type Call, type OpenCall, openRoute, route } from '../core/routes';
import { append } from '../messages/posting';
import { plainBody } from '../messages/sending';
import type { Chat, State } from '../types';
import { managedGroup, nameIn, plainGroup } from './access';
import type { Integration } from './types';

export const incomingHookRoutes = [
  route('GET /v1/conversations/:chat/integrations', (call) => ({
    integrations: integrationsOf(call.state, chatOf(call).chat).map(integrationView),
  })),
  route('POST /v1/conversations/:chat/integrations', create),
  route('DELETE /v1/integrations/:id', revoke),
  openRoute('POST /v1/hooks/:secret', post),
];

/**
 * An integration whose account has left the group is neither listed nor counted towards the limit,
 * although its record is still in the map.
 */
const integrationsOf = (state: State, chat: Chat) =>
  [...state.integrations.incoming.values()].filter(
    ({ id, chatId }) => chatId === chat.id && chat.members.has(id),
  );

/**
 * The secret is left out, so the list, which plain members can read too, doesn't reveal the
 * posting path. The time is undefined until the first post.
 */
const integrationView = ({ id, name, lastUsedAt }: Integration) => ({
  id,
  name,
  lastUsedAt: lastUsedAt && iso(lastUsedAt),
});

function create(call: Call) {
  const { state } = call;
  const chat = plainGroup(call);
  const name = nameIn(call);
  if (integrationsOf(state, chat).length >= state.limits.integrations)
    refuse('too_many_integrations');
  const sender = createAccount(state, { name: `${name} · integrasi` });
  checkMayAddMembers(state, chat, [sender]);
  // Sharing the id with the sender account lets chat.members.has(id) tell whether the integration
  // still works.
  const integration: Integration = { id: sender.id, chatId: chat.id, name, secret: secret() };
  state.integrations.incoming.set(integration.id, integration);
  addMember(state, chat, sender, 'member');
  changed(state, chat);
  // This reply carries the secret, and the list doesn't repeat it, so the caller has to keep the
  // path.
  return { integration: integrationView(integration), path: `/v1/hooks/${integration.secret}` };
}

function revoke(call: Call) {
  const { state, ids } = call;
  const integration = state.integrations.incoming.get(ids.id ?? '') ?? refuse('not_found');
  // The route names no group, so the admin check runs against the group stored in the record.
  const chat = managedGroup(call, integration.chatId);
  state.integrations.incoming.delete(integration.id);
  dismissMember(state, chat, state.accounts.get(integration.id)!, false);
  changed(state, chat);
  return undefined;
}

/**
 * No account is signed in here: the secret in the path stands in for one. The map is keyed by id,
 * hence the search through its values.
 */
function post({ state, ids, body }: OpenCall) {
  const integration = [...state.integrations.incoming.values()].find(
    (one) => one.secret === ids.secret,
  );
  const chat = state.chats.get(integration?.chatId ?? '');
  // An unknown secret and a sender that was removed from the group get the same answer.
  if (!integration || !chat?.members.has(integration.id)) return refuse('not_found');
  if (chat.frozen) refuse('group_frozen');
  // Callers send the field as text, while plainBody reads body. It refuses a blank text, and
  // because that happens before the next line, a refused post doesn't count as a use.
  const text = plainBody(state, chat, { body: body.text });
  integration.lastUsedAt = state.clock.now();
  const { id } = append(state, chat, {
    id: serverId('m'),
    authorId: integration.id,
    kind: 'text',
    body: text,
  });
  return { id };
}
