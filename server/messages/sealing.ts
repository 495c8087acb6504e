/**
 * Encrypted messages need one copy for every registered device of every member, except the
 * sender's. Any other list is refused, and the refusal contains the correct one.
 */

import { withKeys } from '../account/keys';
import type { Viewer } from '../chats/views';
import { type Body, list, record, text } from '../core/input';
import { refuse } from '../core/refusal';
import type { Account, Chat, Message, State } from '../types';
import { deviceKey } from './copies';

export function sealedCopies(
  state: State,
  chat: Chat,
  { me, device }: Viewer,
  body: Body,
): NonNullable<Message['sealed']> {
  if (!chat.e2ee) refuse('invalid_request', { message: 'this chat is not encrypted' });
  if (!device) return refuse('invalid_request', { message: 'X-Device is missing' });
  const copies = new Map<string, string>();
  const sent = list(body, 'ciphers', 100_000).map((one) => record(one, 'ciphers'));
  for (const copy of sent) {
    const sealed = text(copy, 'body', Number.MAX_SAFE_INTEGER);
    if (sealed.length > state.limits.sealedCopyLength) refuse('too_large');
    copies.set(deviceKey(text(copy, 'userId', 64), text(copy, 'device', 64)), sealed);
  }

  const wanted = receivers(state, chat, me).filter(
    (one) => one.userId !== me.id || one.deviceId !== device.id,
  );
  const isExact =
    sent.length === wanted.length &&
    wanted.every((one) => copies.has(deviceKey(one.userId, one.deviceId)));
  if (!isExact) refuse('devices_changed', { beside: { devices: wanted } });
  return { fromDevice: device.id, copies };
}

/**
 * In a direct chat the other person must have a device, or the message could never be delivered.
 */
function receivers(state: State, chat: Chat, me: Account) {
  return [...chat.members.keys()].flatMap((userId) => {
    const account = state.accounts.get(userId);
    const devices = account ? withKeys(account) : [];
    if (chat.kind === 'direct' && account !== me && devices.length === 0) {
      refuse('members_without_keys', { beside: { userIds: [userId] } });
    }
    return devices.map((device) => ({ userId, deviceId: device.id }));
  });
}
