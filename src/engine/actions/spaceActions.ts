/** The members of a space and its links to groups: a call of the server, then a pass. */

import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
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
  const api = () => engine.input.api;

  async function thenPass<T>(call: Promise<T>): Promise<T> {
    const answer = await call;
    engine.kickPass();
    return answer;
  }

  return {
    createSpace: async (title, type) => (await thenPass(api().createSpace(title, type))).id,
    renameSpace: (chatId, title) =>
      updateMetadata(engine, chatId, 'name', title, (session, signal) =>
        session.renameSpace(chatId, title, signal),
      ),
    deleteSpace: (chatId) => thenPass(api().deleteSpace(chatId)),
    leaveSpace: (chatId) => thenPass(api().removeSpaceMember(chatId)),
    addSpaceMembers: (chatId, userIds, role) =>
      thenPass(api().addSpaceMembers(chatId, userIds, role)),
    setSpaceRole: (chatId, userId, role) => thenPass(api().setSpaceRole(chatId, userId, role)),
    removeSpaceMember: (chatId, userId) => thenPass(api().removeSpaceMember(chatId, userId)),
    linkSpace: (chatId, groupId, role) => thenPass(api().linkSpace(chatId, groupId, role)),
    unlinkSpace: (chatId, groupId) => thenPass(api().unlinkSpace(chatId, groupId)),
    followGroup: (chatId, userId) => thenPass(api().followGroup(chatId, userId)),
  };
}
