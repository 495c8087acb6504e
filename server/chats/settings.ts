/** Retention, storage, protection and encryption of a chat. */

import { checkKeys } from '../account/keys';
import { changed, notify } from '../core/events';
import { flag, oneOf, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { notice } from '../messages/posting';
import { changeChoices } from './choices';
import { chatOf, chatToChange, mayChangeChat } from './membership';

export const settingsRoutes = [
  route('PUT /v1/conversations/:chat/settings', setPeriodAndStorage),
  route('PUT /v1/conversations/:chat/protect', protect),
  route('PUT /v1/conversations/:chat/history-share', (call) => {
    const { chat } = chatToChange(call);
    if (chat.kind !== 'group') refuse('forbidden');
    const on = flag(call.body, 'on');
    if (on === chat.historyShare) return undefined;
    chat.historyShare = on;
    notice(call.state, chat, call.me.id, on ? 'history_share:on' : 'history_share:off');
    return undefined;
  }),
  route('PUT /v1/conversations/:chat/e2ee', encrypt),
];

function setPeriodAndStorage(call: Call) {
  const { state, me, body } = call;
  const { chat, member } = chatOf(call);
  const storage = body.storage === null ? null : oneOf(body, 'storage', ['device', 'server']);
  const retention = body.retention === null ? null : wholeNumber(body, 'retention');
  const hasNotified = changeChoices(state, chat, me, () => {
    member.storage = storage;
    // Ordinary members send back the retention that they last read, but may not change it.
    if (!mayChangeChat(chat, member) || chat.kind === 'space') return;
    if (chat.kind === 'direct') member.retention = retention;
    else chat.retention = retention ?? me.privacy.retention;
  });
  // The effective setting is unchanged, but the user's other devices show the personal one.
  if (!hasNotified) notify(state, [me.id], { name: 'conv', data: { c: chat.id } });
  return undefined;
}

function protect(call: Call) {
  const { chat, member } = chatToChange(call);
  const on = flag(call.body, 'on');
  const before = chat.kind === 'direct' ? member.protect : chat.protect;
  if (before === on) return undefined;
  const hasNotified = changeChoices(call.state, chat, call.me, () => {
    if (chat.kind === 'direct') member.protect = on;
    else chat.protect = on;
  });
  // If the other person has protection on, the effective setting may not have changed.
  if (!hasNotified) changed(call.state, chat);
  return undefined;
}

/** Encryption can't be turned off again. Every member needs a device with keys. */
function encrypt(call: Call) {
  const { state, me, body } = call;
  const { chat } = chatToChange(call);
  if (!flag(body, 'on')) refuse('invalid_request', { message: 'encryption stays on' });
  if (chat.kind === 'channel' || chat.kind === 'space') refuse('forbidden');
  if (chat.e2ee) return undefined;
  const people = [...chat.members.keys()].flatMap((id) => state.accounts.get(id) ?? []);
  checkKeys(state, chat, people);
  chat.e2ee = true;
  notice(state, chat, me.id, 'e2ee:on');
  return undefined;
}
