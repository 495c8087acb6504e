/**
 * Turns a delivery into cash-book transactions. It keeps to the limits that clients apply when
 * they replay the log, because they would ignore a transaction that breaks one.
 */

import { serverId } from '../../core/ids';
import { type Body, codePoints } from '../../core/input';
import type { State } from '../../types';
import type { SpaceChat } from '../access';
import { appendOp } from '../log';
import { isDate } from '../modules/answers';
import { storeOnce } from './deliveries';
import { asText, eventIdAt, isObject, valueAt } from './payloads';
import type { LedgerConfig, LedgerWebhook, Reason } from './types';

const AUTHOR = 'ledger-webhook';
const MOST_MINOR = 9_000_000_000_000;

export interface BookAccount {
  id: string;
  name: string;
  currency: string;
}

/** Folds the log's account operations; archived and deleted accounts are left out. */
export function activeAccounts(chat: SpaceChat): BookAccount[] {
  const accounts = new Map<string, Body>();
  for (const { body } of chat.messages) {
    // A quick text test that spares parsing most other operations. The word may also turn up
    // elsewhere in a body, so `e` is still checked after parsing.
    if (!body?.includes('"account"')) continue;
    const { t, e, id, f } = JSON.parse(body);
    if (e !== 'account') continue;
    if (t === 'del') accounts.delete(id);
    else if (t === 'put' && isObject(f)) accounts.set(id, { ...accounts.get(id), ...f });
  }
  return [...accounts].flatMap(([id, { name, currency, archived }]) =>
    typeof name === 'string' && typeof currency === 'string' && !archived
      ? [{ id, name, currency }]
      : [],
  );
}

function readValues(payload: Body, config: LedgerConfig) {
  const read = (name: string) => {
    const value = asText(valueAt(payload, config.paths[name]));
    return typeof value === 'string' ? value.trim() : '';
  };
  // An amount must consist of digits alone: "1250" gives 1250, while "12.50" and "-5" give 0,
  // which `areValid` refuses. Missing texts become empty strings.
  return {
    amount: /^\d+$/.test(read('amount')) ? Number(read('amount')) : 0,
    date: read('date'),
    description: read('description'),
    note: read('note'),
    currency: read('currency').toUpperCase(),
    code: read('account'),
    toCode: read('toAccount'),
    direction: config.direction === 'mapped' ? read('direction') : config.direction,
  };
}

type Values = ReturnType<typeof readValues>;

/**
 * The year must start with 19 or 2, so 1899 fails. The description needs at least one visible
 * character, as spaces and control characters alone don't count.
 */
const areValid = ({ amount, date, description, note, direction }: Values) =>
  amount > 0 &&
  amount <= MOST_MINOR &&
  isDate(date) &&
  /^(19|2)/.test(date) &&
  /[^\p{C}\s]/u.test(description) &&
  codePoints(description) <= 200 &&
  codePoints(note) <= 500 &&
  ['in', 'out', 'transfer'].includes(direction);

/** One transaction, or the two sides of a transfer. */
function transactionsOf(chat: SpaceChat, config: LedgerConfig, values: Values): Body[] | Reason {
  const { amount, date, description, direction } = values;
  const accounts = activeAccounts(chat);
  const aliases = new Map(Object.entries(config.aliases));
  // The default account stands in only when no code was sent. A code without an alias finds
  // nothing and leads to `invalid_account`, so money isn't booked to the wrong account.
  const accountOf = (code: string, defaultId: string) =>
    accounts.find(({ id }) => id === (code ? aliases.get(code) : defaultId));

  const from = accountOf(values.code, config.accountId);
  if (!from) return 'invalid_account';
  const { currency } = from;
  // The currency is optional in a delivery; when it is sent it must be the account's own.
  if (values.currency && values.currency !== currency) return 'currency_mismatch';
  const common = { date, description, amount, currency, note: values.note || undefined };
  if (direction !== 'transfer') return [{ ...common, direction, accountId: from.id }];

  const to = accountOf(values.toCode, config.toAccountId);
  // Both accounts come from the same list, so comparing the objects is enough to refuse a transfer
  // to itself.
  if (!to || to === from) return 'invalid_account';
  if (to.currency !== currency) return 'currency_mismatch';
  // The shared id ties the two sides together in the log.
  const transferGroupId = serverId('e');
  return [
    { ...common, direction: 'out', accountId: from.id, transferGroupId },
    { ...common, direction: 'in', accountId: to.id, transferGroupId },
  ];
}

export function deliverToLedger(
  state: State,
  chat: SpaceChat,
  webhook: LedgerWebhook,
  payload: Body,
): Reason {
  const { config } = webhook;
  if (!config || chat.frozen) return 'module_paused';
  const eventId = eventIdAt(payload, config.paths.eventId);
  if (!eventId) return 'invalid_event_id';
  const values = readValues(payload, config);
  if (!areValid(values)) return 'invalid_fields';
  // Accounts and room are checked inside the callback, so only for new events. A repeated delivery
  // is still answered with `same_event` after its account was archived or the space filled up. The
  // values compared are the codes as sent, not the accounts they lead to.
  return storeOnce(webhook, eventId, values, () => {
    const transactions = transactionsOf(chat, config, values);
    if (typeof transactions === 'string') return transactions;
    // Checked for both sides at once: half a transfer would make money disappear.
    if (chat.messages.length + transactions.length > state.limits.spaceRecords) return 'space_full';
    for (const f of transactions) {
      const body = JSON.stringify({ v: 1, t: 'put', e: 'txn', id: serverId('e'), f });
      appendOp(state, chat, { id: serverId('m'), authorId: AUTHOR, body });
    }
    return 'stored';
  });
}
