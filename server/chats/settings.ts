/** Period, storage, protection and encryption of a chat. */

import { checkKeys } from '../account/keys';
import { changed, notify } from '../core/events';
import { flag, oneOf, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { notice } from '../messages/posting';
import { changeChoices } from './choices';
import { chatOf, chatToChange, decides } from './membership';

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
  const isTold = changeChoices(state, chat, me, () => {
    member.storage = storage;
    // A plain member sends the period along as they last read it; it isn't theirs to set.
    if (!decides(chat, member)) return;
    if (chat.kind === 'direct') member.retention = retention;
    else chat.retention = retention ?? me.privacy.retention;
  });
  // What is in force stayed; the user's other devices show the choice itself.
  if (!isTold) notify(state, [me.id], { name: 'conv', data: { c: chat.id } });
  return undefined;
}

function protect(call: Call) {
  const { chat, member } = chatToChange(call);
  const on = flag(call.body, 'on');
  const before = chat.kind === 'direct' ? member.protect : chat.protect;
  if (before === on) return undefined;
  const isTold = changeChoices(call.state, chat, call.me, () => {
    if (chat.kind === 'direct') member.protect = on;
    else chat.protect = on;
  });
  // The other person's own protection may keep what is in force as it was.
  if (!isTold) changed(call.state, chat);
  return undefined;
}

/** Once on, always on; it needs a device with keys of everybody. */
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
