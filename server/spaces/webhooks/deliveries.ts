/** What both kinds of webhook share: the key check, batches, retries and the delivery history. */

import { serverId } from '../../core/ids';
import type { Body } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type OpenCall, openRoute } from '../../core/routes';
import type { State } from '../../types';
import { hasKey } from './keys';
import { isObject, parsePayload } from './payloads';
import type { Reason, Webhook } from './types';

const PAYLOAD_BYTES = 8192;
const BATCH_ITEMS = 25;
const HOUR_MS = 3600 * 1000;

export interface Receiver {
  webhook: Webhook;
  deliver(payload: Body): Reason;
}

export const newWebhook = (): Webhook => ({ history: [], events: new Map() });

const statusOf = (reason: Reason) =>
  reason === 'stored' ? 'accepted' : reason === 'same_event' ? 'duplicate' : 'rejected';

export function webhookView({ limits, clock }: State, { keyHash, receivedAt, history }: Webhook) {
  // History is cut by age here and by number in `receive`, so a quiet webhook can show an empty
  // list while `lastReceivedAt` is still set.
  const since = clock.now() - limits.webhookHistoryHours * HOUR_MS;
  return {
    connected: keyHash !== undefined,
    lastReceivedAt: receivedAt && new Date(receivedAt).toISOString(),
    history: history
      .filter(({ at }) => at > since)
      .map(({ id, at, reason }) => ({
        ...{ id, reason },
        status: statusOf(reason),
        receivedAt: new Date(at).toISOString(),
      })),
    historyHours: limits.webhookHistoryHours,
    historyLimit: limits.webhookHistory,
  };
}

/** Calls `store` unless the event is known already. */
export function storeOnce(webhook: Webhook, eventId: string, values: object, store: () => Reason) {
  // Compared as text, so the order of the keys counts as well as their values.
  const json = JSON.stringify(values);
  const earlier = webhook.events.get(eventId);
  if (earlier !== undefined) return earlier === json ? 'same_event' : 'event_conflict';
  const reason = store();
  // Refused events are not remembered. One that failed with `space_full` can be sent again under
  // the same id and is tried afresh.
  if (reason === 'stored') webhook.events.set(eventId, json);
  return reason;
}

function receive(state: State, { webhook, deliver }: Receiver, json: string) {
  // Counts UTF-8 bytes, not characters, and comes before parsing: 8192 bytes pass, 8193 are
  // refused unread.
  const isTooLarge = Buffer.byteLength(json) > PAYLOAD_BYTES;
  const payload = isTooLarge ? undefined : parsePayload(json);
  const unreadable = isTooLarge ? 'payload_too_large' : 'invalid_payload';
  const reason = isObject(payload) ? deliver(payload) : unreadable;
  const at = state.clock.now();
  webhook.receivedAt = at;
  // Newest first. The splice then drops everything from the limit on, so with a limit of 50 the
  // 51st and oldest record goes. Rejected and duplicate deliveries are recorded too.
  webhook.history.unshift({ id: serverId('w'), at, reason });
  webhook.history.splice(state.limits.webhookHistory);
  return { status: statusOf(reason), reason };
}

/** The single and the batch address. An unknown id and a wrong key get the same answer. */
export function deliveryRoutes(path: string, find: (call: OpenCall) => Receiver | undefined) {
  function receiverOf(call: OpenCall): Receiver {
    const receiver = find(call);
    // Runs before the body is read, and a caller without the right key leaves no trace in the
    // history.
    return receiver && hasKey(receiver.webhook, call.headers) ? receiver : refuse('unauthorized');
  }
  const textOf = ({ bytes }: OpenCall) => new TextDecoder().decode(bytes);
  const single = (call: OpenCall) => receive(call.state, receiverOf(call), textOf(call));
  function batch(call: OpenCall) {
    const receiver = receiverOf(call);
    const items = parsePayload(textOf(call));
    if (!Array.isArray(items) || items.length > BATCH_ITEMS) return refuse('invalid_request');
    // Items are handled in the order sent, each with its own size check, history record and
    // result, so a rejected one doesn't stop the rest. A list of more than 25 is refused before
    // its first item.
    return items.map((item) => receive(call.state, receiver, JSON.stringify(item)));
  }
  return [
    openRoute(`POST ${path}`, single, { raw: true }),
    openRoute(`POST ${path}/batch`, batch, { raw: true }),
  ];
}
