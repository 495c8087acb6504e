/**
 * History transfers between the devices of one account. The server stores the encrypted parts until
 * the asking device confirms them, and never sees the code that opens them.
 */
import { endSession } from '../account/sessions';
import { notify } from '../core/events';
import { serverId } from '../core/ids';
import { optionalText, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { DAY_MS, type Transfer, unexpired } from './types';

/**
 * How recently another device must have been active for a request to make sense.
 */
const ACTIVE_DEVICE_MS = 30 * DAY_MS;
const ONE = '/v1/history-transfers/:transfer';

export const transferRoutes = [
  route('GET /v1/history-transfers', (call) => ({
    transfers: ownTransfers(call).map((transfer) => transferView(call, transfer)),
  })),
  route('POST /v1/history-transfers', (call) => transferView(call, ask(call))),
  route(`POST ${ONE}/take`, (call) => {
    // Taking moves the transfer out of `asked`, so a second device that tries gets `not_found` and
    // there is one sender at most.
    const transfer = transferOf(call, (one) => one.state === 'asked' && !isAsker(call, one));
    transfer.senderDeviceId = deviceIdOf(call);
    return moveTo(call, transfer, 'uploading');
  }),
  route(`PUT ${ONE}/parts/:part`, putPart, { raw: true }),
  route(`POST ${ONE}/ready`, (call) => {
    const transfer = transferOf(call, (one) => isSender(call, one) && one.state !== 'cancelled');
    // A repeat after a lost answer may arrive when everything has been received already.
    if (transfer.state !== 'uploading') return undefined;
    const parts = wholeNumber(call.body, 'parts');
    // Parts are stored without gaps, so comparing the count is enough to notice a missing upload:
    // 2 announced with 1 stored is refused.
    if (parts === 0 || parts !== transfer.parts.length) refuse('invalid_request');
    return moveTo(call, transfer, 'ready');
  }),
  route(`GET ${ONE}/parts/:part`, (call) => {
    // Reading leaves the parts in place, so the asking device can fetch one again until it reports
    // that it is done. An index that is no number or past the end finds nothing.
    const { parts } = transferOf(call, (one) => isAsker(call, one) && one.state === 'ready');
    const bytes = parts[Number(call.ids.part)] ?? refuse('not_found');
    return new Response(bytes, { headers: { 'Content-Type': 'application/octet-stream' } });
  }),
  route(`DELETE ${ONE}`, end),
];

const deviceIdOf = ({ device }: Call) =>
  device?.id ?? refuse('invalid_request', { message: 'X-Device is missing' });

const isAsker = ({ device }: Call, { askedBy }: Transfer) => askedBy.deviceId === device?.id;
/**
 * The check for a device matters: before anyone takes the transfer, the sender is undefined and
 * would equal the missing id of a call without a device.
 */
const isSender = ({ device }: Call, one: Transfer) => !!device && one.senderDeviceId === device.id;
const isOver = ({ state }: Transfer) => state === 'done' || state === 'cancelled';

const ownTransfers = ({ state, me }: Call) =>
  unexpired(state.history.transfers, state.clock.now()).filter(({ userId }) => userId === me.id);

/**
 * The caller's condition is part of the search, so a wrong device, a wrong state and an unknown id
 * can't be told apart from the answer.
 */
const transferOf = (call: Call, isAllowed: (transfer: Transfer) => boolean) =>
  ownTransfers(call).find((one) => one.id === call.ids.transfer && isAllowed(one)) ??
  refuse('not_found');

/**
 * `mine` and `sending` depend on the calling device, so two devices see the same transfer
 * differently.
 */
const transferView = (call: Call, transfer: Transfer) => ({
  id: transfer.id,
  state: transfer.state,
  mine: isAsker(call, transfer),
  sending: isSender(call, transfer),
  parts: transfer.parts.length,
  device: transfer.askedBy.label,
});

/**
 * Every change of state after creation goes through here, so that stored parts are freed at the
 * end and the account's devices are told to sync.
 */
function moveTo({ state, me }: Call, transfer: Transfer, next: Transfer['state']): undefined {
  transfer.state = next;
  if (isOver(transfer)) transfer.parts = [];
  // The other devices get a day to show their notice.
  if (next === 'done') transfer.expiresAt = state.clock.now() + DAY_MS;
  notify(state, [me.id], { name: 'sync' });
}

/**
 * Starts a transfer, or returns the earlier one when the same device repeats its `requestId`, so a
 * retry after a lost answer creates no second one.
 */
function ask(call: Call): Transfer {
  const { state, me, session } = call;
  const now = state.clock.now();
  const deviceId = deviceIdOf(call);
  const requestId = optionalText(call.body, 'requestId', 64);
  // Includes finished and cancelled transfers until they expire, so cancelling doesn't win back a
  // place under the daily limit.
  const today = ownTransfers(call);
  const earlier = today.filter((one) => isAsker(call, one));
  const repeated = requestId && earlier.find((one) => one.requestId === requestId);
  // Comes before the checks below, so a retry succeeds even when the first attempt used up the
  // limit.
  if (repeated) return repeated;

  const hasOtherDevice = [...state.sessions.values()].some(
    (other) =>
      other.userId === me.id &&
      other.deviceId !== deviceId &&
      other.lastActive > now - ACTIVE_DEVICE_MS,
  );
  if (!hasOtherDevice) refuse('no_other_device');
  if (today.length >= state.limits.historyTransfersPerDay) refuse('history_limit');
  // The device has lost the codes of its earlier requests, so nobody should answer them.
  for (const one of earlier) if (one.state === 'asked') moveTo(call, one, 'cancelled');

  const transfer: Transfer = {
    id: serverId('t'),
    userId: me.id,
    requestId,
    state: 'asked',
    askedBy: { deviceId, label: session.label },
    parts: [],
    expiresAt: now + DAY_MS,
  };
  state.history.transfers.set(transfer.id, transfer);
  notify(state, [me.id], { name: 'sync' });
  return transfer;
}

function putPart(call: Call): undefined {
  const { bytes, state } = call;
  const { parts } = transferOf(call, (one) => isSender(call, one) && one.state === 'uploading');
  const index = Number(call.ids.part);
  // The sender may append the next part or overwrite an old one. With parts 0 and 1 stored, 0 to 2
  // are accepted and 3 is refused, as it would leave a gap.
  const isNextOrRepeat = Number.isInteger(index) && index >= 0 && index <= parts.length;
  if (!isNextOrRepeat || bytes.length === 0) refuse('invalid_request');
  if (bytes.length > state.limits.historyPartBytes) refuse('too_large');
  // Indexes start at 0, so a limit of 256 allows 255 as the last. The status is given because this
  // code would otherwise answer 409, as it does in `ask`.
  if (index >= state.limits.historyParts) refuse('history_limit', { status: 413 });
  parts[index] = bytes;
}

/**
 * Ends a transfer in one of three ways, chosen by the query: received, cancelled, or cancelled
 * with the asking device signed out.
 */
function end(call: Call): undefined {
  const { state, me, query } = call;
  if (query.get('done') === '1') {
    const received = transferOf(call, (one) => isAsker(call, one) && one.state === 'ready');
    return moveTo(call, received, 'done');
  }
  const signsOut = query.get('signOut') === '1';
  // Signing out is open to each device of the account but the asking one, in whatever state the
  // transfer is. A plain cancel is for the two parties, or for any device of the account while
  // nobody has taken the request.
  const transfer = transferOf(call, (one) =>
    signsOut
      ? !isAsker(call, one)
      : isAsker(call, one) || isSender(call, one) || one.state === 'asked',
  );
  // A transfer that is already over keeps its state, but the sign-out below still happens.
  if (!isOver(transfer)) moveTo(call, transfer, 'cancelled');
  if (!signsOut) return;
  // Loops over a copy, so that ending a session can't disturb the loop if it changes the device's
  // own list.
  for (const id of [...(me.devices.get(transfer.askedBy.deviceId)?.sessions ?? [])]) {
    const session = state.sessions.get(id);
    if (session) endSession(state, session);
  }
}
