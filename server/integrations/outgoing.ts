/** Outgoing webhooks. A bot's connector delivers them; this server never contacts an address. */
import { serverId } from '../core/ids';
import { text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Chat, State } from '../types';
import { managedGroup, nameIn, ownBot, plainGroup } from './access';
import type { OutgoingHook } from './types';

const mostUrlLength = 500;
/**
 * Matched against the hostname as the URL parser returns it: in lower case, and with IPv6 in
 * brackets, which is why the pattern contains them. The anchors make it cover the whole name, so
 * metadata.example matches and mymetadata doesn't.
 */
const metadataHost = /^(169\.254\.\d+\.\d+|metadata(\..+)?|\[fd00:ec2::254\])$/;

export const outgoingHookRoutes = [
  route('GET /v1/conversations/:chat/webhooks', (call) => ({
    webhooks: hooksOf(call.state, managedGroup(call)).map(hookView),
  })),
  route('POST /v1/conversations/:chat/webhooks', create),
  route('DELETE /v1/webhooks/:id', (call) => {
    const { outgoing } = call.state.integrations;
    const hook = outgoing.get(call.ids.id ?? '') ?? refuse('not_found');
    // Called for its refusal alone: the caller must be an admin of the group that the webhook
    // belongs to.
    managedGroup(call, hook.chatId);
    outgoing.delete(hook.id);
    return undefined;
  }),
];

const hooksOf = (state: State, chat: Chat) =>
  [...state.integrations.outgoing.values()].filter(({ chatId }) => chatId === chat.id);

const hookView = ({ id, name, url }: OutgoingHook) => ({ id, name, url, lastOk: true });

function isUsable(address: string): boolean {
  // The URL constructor throws on text that it can't parse, so this check has to come first.
  if (!URL.canParse(address)) return false;
  const { protocol, username, password, hostname } = new URL(address);
  return /^https?:$/.test(protocol) && !username && !password && !metadataHost.test(hostname);
}

function create(call: Call) {
  const { state, body } = call;
  const chat = plainGroup(call);
  const name = nameIn(call);
  const url = text(body, 'url', mostUrlLength);
  if (!isUsable(url)) refuse('invalid_request', { message: 'this address cannot be used' });
  // The relay must be the caller's own bot; being an admin of the group doesn't allow using
  // another person's.
  const relayBotId = ownBot(call, text(body, 'relayBotId')).id;
  // Counted per group, whoever created the webhooks.
  if (hooksOf(state, chat).length >= state.limits.outgoingHooks) refuse('too_many_webhooks');
  const hook: OutgoingHook = { id: serverId('w'), chatId: chat.id, name, url, relayBotId };
  state.integrations.outgoing.set(hook.id, hook);
  return { webhook: hookView(hook) };
}
