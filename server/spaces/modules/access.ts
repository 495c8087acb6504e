/** Finds the module of a request and works out what its reader may do. */

import { changed } from '../../core/events';
import { refuse } from '../../core/refusal';
import type { Answer, Call } from '../../core/routes';
import type { State } from '../../types';
import { isSpace, type SpaceChat, spaceOfOwner } from '../access';
import type { Grant, Module } from './types';

export interface PlacedModule {
  chat: SpaceChat;
  module: Module;
}

export interface ModuleAccess extends PlacedModule {
  role: 'owner' | Grant;
}

export const isActive = (state: State, module: Module) =>
  state.limits.modulesOn === 1 && module.state === 'active';

/** A group view counts only while the group is linked. */
export const groupViewOf = ({ chat, module: { groupView } }: PlacedModule) =>
  groupView && chat.space.links.has(groupView.groupId) ? groupView : undefined;

export function roleOn(state: State, placed: PlacedModule, userId: string) {
  const { chat, module } = placed;
  if (chat.space.ownerId === userId) return 'owner';
  const grant = chat.members.has(userId) ? module.grants.get(userId) : undefined;
  const group = state.chats.get(groupViewOf(placed)?.groupId ?? '');
  return grant ?? (group?.members.has(userId) ? 'viewer' : undefined);
}

/** A member of the viewing group may read the module without being a member of the space. */
export function moduleOf({ state, me, ids }: Call): ModuleAccess {
  const chat = state.chats.get(ids.space ?? '');
  const module = chat?.space?.modules.get(ids.module ?? '');
  if (!isSpace(chat) || !module) return refuse('not_found');
  const role = roleOn(state, { chat, module }, me.id);
  if (!role) return refuse(chat.members.has(me.id) ? 'forbidden' : 'not_found');
  return { chat, module, role };
}

/** A handler for the space's owner. The members are notified when it succeeds. */
export const ownerChange =
  (change: (call: Call, module: Module, chat: SpaceChat) => unknown) =>
  (call: Call): Answer => {
    const { chat } = spaceOfOwner(call);
    const answer = change(call, moduleOf(call).module, chat);
    changed(call.state, chat);
    return answer as Answer;
  };

export function mustBeAttached(module: Module): void {
  if (module.state === 'detached') refuse('module_inactive');
}

/** For outside systems, which know only the module's id. */
export function findModule(state: State, id = ''): PlacedModule | undefined {
  for (const chat of state.chats.values()) {
    const module = chat.space?.modules.get(id);
    if (module && isSpace(chat)) return { chat, module };
  }
  return undefined;
}
