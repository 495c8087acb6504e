/** Chats stored on devices: acknowledgements, and the changes queued for each device. */

import { chatOf } from '../chats/membership';
import { hasChanges } from '../chats/views';
import { notify } from '../core/events';
import { wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Chat, Device, Member } from '../types';
import { deviceKey, lastSeqFor, releaseCopies } from './copies';

/**
 * A device reads its queue from the changes route, then sends the returned upto to the ack route
 * as `changes`. Until then the same changes are returned again.
 */
export const deviceHistoryRoutes = [
  route('POST /v1/conversations/:chat/ack', acknowledge),
  route('GET /v1/conversations/:chat/changes', (call) => {
    const { chat } = chatOf(call);
    const key = deviceKey(call.me.id, askingDevice(call).id);
    const waiting = chat.changes.filter((change) => change.owedTo.has(key));
    // owedTo lists the devices still waiting and is bookkeeping of the server, so it is taken out
    // of the reply.
    const changes = waiting.map(({ owedTo, ...change }) => change);
    // The last waiting change has the highest seq because the queue is in ascending order. With
    // changes 1 and 2 waiting, upto is 2; with none it is 0.
    return { changes, upto: waiting.at(-1)?.seq ?? 0 };
  }),
];

const askingDevice = ({ device }: Call): Device =>
  device ?? refuse('invalid_request', { message: 'X-Device is missing' });

function acknowledge(call: Call) {
  const { state, me, body } = call;
  const { chat, member } = chatOf(call);
  const device = askingDevice(call);
  let flagsCleared = false;
  if (body.changes !== undefined) {
    flagsCleared = takeChanges(chat, deviceKey(me.id, device.id), wholeNumber(body, 'changes'));
  }
  if (body.seq !== undefined) {
    // takeMessages stands left of || so that it runs even if the changes have already cleared a
    // flag.
    flagsCleared = takeMessages(chat, member, device, wholeNumber(body, 'seq')) || flagsCleared;
    // Must follow takeMessages, which records the new number and compares the refetch with the
    // copies still kept.
    releaseCopies(state, chat, me);
  }
  // Notify the client, because it uses the old flags until it fetches the chat again.
  if (flagsCleared) notify(state, [me.id], { name: 'conv', data: { c: chat.id } });
  return undefined;
}

function takeChanges(chat: Chat, key: string, upto: number): boolean {
  const before = hasChanges(chat, key);
  for (const change of chat.changes) if (change.seq <= upto) change.owedTo.delete(key);
  chat.changes = chat.changes.filter((change) => change.owedTo.size > 0);
  // True only if this call emptied the device's queue, so a repeated acknowledgement causes no
  // event.
  return before && !hasChanges(chat, key);
}

/**
 * The acknowledged number never decreases. A refetch is complete at the newest message still kept.
 */
function takeMessages(chat: Chat, member: Member, device: Device, seq: number): boolean {
  const last = lastSeqFor(chat, member);
  // With last = 2, a seq of 9 is stored as 2, and a later 1 leaves it at 2.
  device.acked.set(chat.id, Math.max(device.acked.get(chat.id) ?? 0, Math.min(seq, last)));
  if (!device.refetch.has(chat.id)) return false;
  const newest = chat.messages.findLast((message) => message.keptFor.has(member.userId));
  // If no copy is kept for the member, the refetch ends at the last seq. The delete runs only once
  // seq gets that far, and returns true because the entry was found above.
  return seq >= (newest?.seq ?? last) && device.refetch.delete(chat.id);
}
