/**
 * Pictures of people and groups. Every new picture gets a new id, so caches never serve an old one.
 */

import { sharedChatToChange } from '../chats/members';
import { chatOf } from '../chats/membership';
import { notifyProfileChange } from '../core/events';
import { serverId } from '../core/ids';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { fileType, isPicture } from '../messages/fileTypes';
import { notice } from '../messages/posting';
import type { State } from '../types';

/**
 * Stores, replaces and serves pictures. An upload passes through keep, which checks the bytes and
 * files them in `state.pictures` under a new id, and the account or chat then holds that id. Reads
 * go through shown, which turns the id back into bytes.
 */
export const avatarRoutes = [
  route('PUT /v1/me/avatar', (call) => ownPicture(call, keep(call, call.me.avatar)), { raw: true }),
  route('DELETE /v1/me/avatar', (call) => {
    call.state.pictures.delete(call.me.avatar ?? '');
    ownPicture(call, undefined);
    return undefined;
  }),
  route('GET /v1/users/:user/avatar', ({ state, me, ids, query }) => {
    const account = state.accounts.get(ids.user ?? '');
    // Owners see their own picture even when the setting is 'nobody'. For others it then looks as
    // if there were none.
    const isShown = account === me || account?.privacy.photo !== 'nobody';
    return shown(state, isShown ? account?.avatar : undefined, query);
  }),
  route('PUT /v1/conversations/:chat/avatar', setGroupPicture, { raw: true }),
  route('DELETE /v1/conversations/:chat/avatar', (call) => {
    const { chat } = sharedChatToChange(call);
    // Without a picture there is nothing to announce, so repeating the request posts no second
    // notice.
    if (!chat.avatar) return undefined;
    call.state.pictures.delete(chat.avatar);
    chat.avatar = undefined;
    notice(call.state, chat, call.me.id, 'photo:removed');
    return undefined;
  }),
  route('GET /v1/conversations/:chat/avatar', (call) =>
    shown(call.state, chatOf(call).chat.avatar, call.query),
  ),
];

function keep({ state, bytes }: Call, replaced?: string): string {
  // Both checks come before any change, so a refused upload leaves the old picture in place.
  if (bytes.length > state.limits.avatarBytes) refuse('too_large');
  // The type is read from the bytes themselves, and shown later sends it as the Content-Type.
  const mime = fileType(bytes);
  if (!isPicture(mime)) refuse('invalid_image');
  const id = serverId('p');
  state.pictures.set(id, { mime, bytes });
  if (replaced) state.pictures.delete(replaced);
  return id;
}

function ownPicture({ state, me }: Call, avatar: string | undefined) {
  me.avatar = avatar;
  notifyProfileChange(state, me);
  return { avatar };
}

function setGroupPicture(call: Call) {
  // Must come before keep, which deletes the group's old picture.
  const { chat } = sharedChatToChange(call);
  chat.avatar = keep(call, chat.avatar);
  notice(call.state, chat, call.me.id, 'photo:set');
  return { avatar: chat.avatar };
}

function shown(state: State, id: string | undefined, query: URLSearchParams): Response {
  const wanted = query.get('v');
  const picture = state.pictures.get(id ?? '');
  // `v` names the picture the client expects. An outdated id gets not_found rather than the new
  // picture under the old address; without `v` the current one is served.
  if (!picture || (wanted && wanted !== id)) return refuse('not_found');
  return new Response(picture.bytes, { headers: { 'Content-Type': picture.mime } });
}
