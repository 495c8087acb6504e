/** The webhook of a cash book: its settings and its key, both for the owner alone. */

import { oneOf, optionalText, text } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type Call, route } from '../../core/routes';
import { isSpace, spaceOfOwner } from '../access';
import { deliveryRoutes, newWebhook, webhookView } from './deliveries';
import { issueKey } from './keys';
import { activeAccounts, deliverToLedger } from './ledgerEvents';
import { textsByName } from './payloads';

export const ledgerWebhookRoutes = [
  route('GET /v1/spaces/:space/ledger-webhook', setup),
  route('PUT /v1/spaces/:space/ledger-webhook', save),
  route('POST /v1/spaces/:space/ledger-webhook/key', (call) => {
    // A key is issued only once settings are saved, because deliveries are refused without them.
    const { webhook } = bookOf(call);
    return webhook.config ? issueKey(webhook) : refuse('invalid_request');
  }),
  route('DELETE /v1/spaces/:space/ledger-webhook/key', (call) => {
    // No key matches a missing hash, so deliveries stop at once, while settings and history stay.
    bookOf(call).webhook.keyHash = undefined;
    return undefined;
  }),
  ...deliveryRoutes('/v1/space-ledger-webhooks/:space', ({ state, ids }) => {
    const chat = state.chats.get(ids.space ?? '');
    const webhook = chat?.space?.ledgerWebhook;
    // A missing chat, a chat that isn't a space and a book without a webhook all give undefined,
    // which the caller sees as `unauthorized`.
    if (!isSpace(chat) || !webhook) return undefined;
    return { webhook, deliver: (payload) => deliverToLedger(state, chat, webhook, payload) };
  }),
];

function bookOf(call: Call) {
  const { chat } = spaceOfOwner(call);
  if (chat.space.type !== 'ledger') refuse('not_found');
  // The webhook is made the first time the owner opens, saves or changes anything here, so the
  // other functions can rely on it.
  chat.space.ledgerWebhook ??= newWebhook();
  return { chat, webhook: chat.space.ledgerWebhook };
}

function setup(call: Call) {
  const { chat, webhook } = bookOf(call);
  const { config } = webhook;
  return { config, accounts: activeAccounts(chat), ...webhookView(call.state, webhook) };
}

function save(call: Call) {
  const { body } = call;
  const { chat, webhook } = bookOf(call);
  // The checked values come after `...body` so that they replace the raw ones of the same name.
  const config = {
    ...body,
    accountId: text(body, 'accountId'),
    direction: oneOf(body, 'direction', ['in', 'out', 'transfer', 'mapped']),
    toAccountId: optionalText(body, 'toAccountId') ?? '',
    paths: textsByName(body, 'paths'),
    aliases: textsByName(body, 'aliases'),
  };
  // The main account must be active when the settings are saved. Accounts are looked up again at
  // each new event, since they may be archived later.
  const hasAccount = activeAccounts(chat).some(({ id }) => id === config.accountId);
  const arePaths = Object.values(config.paths).every((path) => !path || path.startsWith('/'));
  if (!hasAccount || !arePaths) refuse('invalid_request');
  // Reached only when all checks pass, so a refused save keeps the earlier settings.
  webhook.config = config;
  return setup(call);
}
