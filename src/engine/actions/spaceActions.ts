/**
 * Actions on a space's members and its links to groups. Each sends a request, then starts a pass.
 */

import { requestThenPass } from '#/engine/accountWork';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import type { ChatApi } from '#/net/types';
import { updateMetadata } from './updateMetadata';

type SpaceActions = Pick<
  ChatOperations,
  | 'createSpace'
  | 'renameSpace'
  | 'deleteSpace'
  | 'leaveSpace'
  | 'addSpaceMembers'
  | 'setSpaceRole'
  | 'removeSpaceMember'
  | 'linkSpace'
  | 'unlinkSpace'
  | 'followGroup'
>;

export function createSpaceActions(engine: Engine): SpaceActions {
  // Passes the server's answer through, which `createSpace` needs to return the new id.
  const request = <T>(send: (api: ChatApi) => Promise<T>) => requestThenPass(engine, send);
  return {
    createSpace: async (title, type) => (await request((api) => api.createSpace(title, type))).id,
    // A rename goes through `updateMetadata` instead of `request`. Renames of one space by the
    // same user therefore run one after another, and the row shows the new name after the server
    // has accepted it, with a pass started last.
    renameSpace: (chatId, title) =>
      updateMetadata(engine, chatId, 'name', title, (session, signal) =>
        session.renameSpace(chatId, title, signal),
      ),
    deleteSpace: (chatId) => request((api) => api.deleteSpace(chatId)),
    // Leaving is the same call as removing a member, but without a user id. Passing one here would
    // make it a removal of that user.
    leaveSpace: (chatId) => request((api) => api.removeSpaceMember(chatId)),
    addSpaceMembers: (chatId, userIds, role) =>
      request((api) => api.addSpaceMembers(chatId, userIds, role)),
    setSpaceRole: (chatId, userId, role) =>
      request((api) => api.setSpaceRole(chatId, userId, role)),
    removeSpaceMember: (chatId, userId) => request((api) => api.removeSpaceMember(chatId, userId)),
    linkSpace: (chatId, groupId, role) => request((api) => api.linkSpace(chatId, groupId, role)),
    unlinkSpace: (chatId, groupId) => request((api) => api.unlinkSpace(chatId, groupId)),
    followGroup: (chatId, userId) => request((api) => api.followGroup(chatId, userId)),
  };
}
