/** Creating, joining and leaving chats, and managing their members. A pass shows each result. */
import { isAbortError } from '#/base/errors';
import type { ChatId, UserId } from '#/base/ids';
import { activeApi, requestThenPass } from '#/engine/accountWork';
import { dropSharedHistory } from '#/engine/history/sharedHistory';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { ChatApi } from '#/net/types';

async function create(
  engine: Engine,
  kind: 'group' | 'channel',
  title: string,
  memberIds: UserId[],
  about: string,
) {
  const { id } = await activeApi(engine).create(kind, memberIds, title);
  try {
    if (about.trim()) await activeApi(engine).setAbout(id, about);
  } catch (error) {
    if (!isAbortError(error)) engine.notice(t('shared.group.aboutFailed'));
  }
  engine.kickPass();
  return id;
}

/** Drops the shared history, scheduled messages and reactions of a chat that the user has left. */
function dropPending(engine: Engine, chatId: ChatId) {
  const { local } = engine.input;
  const { schedule, reactions } = engine.queues;
  // Failures are ignored: the user has left either way, and the leftovers can't be sent any more.
  void Promise.allSettled([
    local && dropSharedHistory(local, chatId),
    schedule?.dropChat(chatId).then(() => engine.parts.scheduling.refresh()),
    reactions?.dropChat(chatId),
  ]);
}

async function leave(engine: Engine, chatId: ChatId, request: (api: ChatApi) => Promise<void>) {
  const { leaving } = engine.state;
  // Set before the request, because a pass may see the chat gone before the answer arrives.
  leaving.add(chatId);
  try {
    await request(activeApi(engine));
  } catch (error) {
    leaving.delete(chatId);
    throw error;
  }
  dropPending(engine, chatId);
  engine.kickPass();
}

export function createGroupActions(engine: Engine) {
  const request = <T>(send: (api: ChatApi) => Promise<T>) => requestThenPass(engine, send);
  return {
    createDirect: async (userId) => (await request((api) => api.create('direct', [userId], ''))).id,
    createGroup: (title, memberIds, about = '') => create(engine, 'group', title, memberIds, about),
    createChannel: (title, about = '') => create(engine, 'channel', title, [], about),
    acceptInvite: async (token) => (await request((api) => api.acceptInvite(token))).conversationId,
    addMembers: (chatId, userIds) => request((api) => api.addMembers(chatId, userIds)),
    addBot: (chatId, botId) => request((api) => api.addBotToChat(botId, chatId)),
    removeMember: (chatId, userId) => request((api) => api.removeMember(chatId, userId)),
    setRole: (chatId, userId, role) => request((api) => api.setRole(chatId, userId, role)),
    leave: (chatId) => leave(engine, chatId, (api) => api.removeMember(chatId)),
    deleteGroup: (chatId) => leave(engine, chatId, (api) => api.deleteGroup(chatId)),
  } satisfies Partial<ChatOperations>;
}
