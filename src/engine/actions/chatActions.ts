/**
 * What changes a chat as a whole: one call of the server each, and then a pass, which shows what
 * came of it. Only the marks of the chat list show before the server has answered.
 */
import { ApiError, isAbortError } from '#/base/errors';
import { createKeyedSerial } from '#/base/serial';
import { inSharedHistory, sharedHistoryMeta } from '#/engine/history/sharedHistory';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation } from '#/model/records';
import type { ChatApi } from '#/net/types';
import { type HistorySettings, saveSettings } from './chatSettings';
import { createFlagChanges } from './optimisticFlag';
import { updateMetadata } from './updateMetadata';

type ChatActions = Pick<
  ChatOperations,
  | 'setMuted'
  | 'setPinned'
  | 'setArchived'
  | 'hideChat'
  | 'rename'
  | 'setAbout'
  | 'setChatPhoto'
  | 'setBlocked'
  | 'setRetention'
  | 'setStorage'
  | 'setProtect'
  | 'setHistoryShare'
  | 'pin'
  | 'clearAll'
  | 'createDirect'
  | 'createGroup'
  | 'createChannel'
  | 'acceptInvite'
  | 'addMembers'
  | 'removeMember'
  | 'setRole'
  | 'leave'
  | 'deleteGroup'
>;

const PIN_REFUSED = new Map([
  [403, 'mob.chat.pinAdminOnly'],
  [404, 'shared.message.notOnServer'],
]);

export function createChatActions(engine: Engine): ChatActions {
  const changeFlag = createFlagChanges(engine);
  const serial = createKeyedSerial();

  /** Two quick changes must not overtake each other; one that waited belongs to its account still. */
  function inTurn(key: string, send: (server: ChatApi) => Promise<void>): Promise<void> {
    const { check } = engine.sendOwner();
    return serial(key, () => {
      check();
      return send(api());
    });
  }

  /** The rows follow with the next pass. */
  async function thenPass<T>(call: Promise<T>): Promise<T> {
    const answer = await call;
    engine.kickPass();
    return answer;
  }

  const api = () => engine.input.api;

  async function setMuted(chatId: string, muted: boolean) {
    engine.changeChat(chatId, ({ muted: _, ...row }) => (muted ? { ...row, muted } : row));
    await inTurn(`${chatId}/muted`, (server) => server.mute(chatId, muted)).catch(() => {});
    engine.countEdit();
    engine.kickPass();
  }

  async function changeSettings(chatId: string, change: Partial<HistorySettings>) {
    await saveSettings(engine, chatId, change);
    engine.state.loadedRev.delete(chatId);
    engine.kickPass();
  }

  /** What the device holds of it must not be drawn from the cache any more. */
  async function withoutMedia(call: Promise<void>) {
    await call;
    void api().clearMediaCache();
    engine.kickPass();
  }

  async function pinMessage(
    chatId: string,
    id: string,
    pinnedId?: string,
    onError?: (error: unknown) => void,
  ) {
    try {
      const pinned = id === pinnedId ? '' : id;
      await thenPass(inTurn(`${chatId}/message`, (server) => server.pin(chatId, pinned)));
    } catch (error) {
      if (isAbortError(error)) return;
      if (onError) return onError(error);
      const key = error instanceof ApiError && PIN_REFUSED.get(error.status);
      if (key) engine.notice(t(key));
    }
  }

  async function create(kind: 'group' | 'channel', title: string, ids: string[], about: string) {
    const chat: Conversation = await api().create(kind, ids, title);
    if (about.trim()) {
      await api()
        .setAbout(chat.id, about)
        .catch((error) => {
          if (!isAbortError(error)) engine.notice(t('shared.group.aboutFailed'));
        });
    }
    engine.kickPass();
    return chat.id;
  }

  /** What still waits for a chat that the user has left; nobody waits for it to be gone. */
  function dropWaiting(chatId: string) {
    const { local } = engine.input;
    const { schedule, reactions } = engine.queues;
    const work = [
      local && inSharedHistory(() => local.setMeta(sharedHistoryMeta(chatId), null)),
      schedule?.dropChat(chatId).then(() => engine.parts.scheduling.refresh()),
      reactions?.dropChat(chatId),
    ];
    for (const step of work) step?.catch(() => {});
  }

  /** Marked first: a pass may see the chat gone before the answer arrives. */
  async function goAway(chatId: string, call: () => Promise<void>) {
    const { leaving } = engine.state;
    leaving.add(chatId);
    try {
      await call();
    } catch (error) {
      leaving.delete(chatId);
      throw error;
    }
    dropWaiting(chatId);
    engine.kickPass();
  }

  return {
    setMuted,
    setPinned: (chatId, on) =>
      changeFlag({
        chatId,
        target: chatId,
        flag: 'pinned',
        on,
        send: (session) => session.pinChat(chatId, on),
      }),
    setArchived: (chatId, on) =>
      changeFlag({
        chatId,
        target: chatId,
        flag: 'archived',
        on,
        send: (session) => session.archiveChat(chatId, on),
      }),
    setBlocked: (chatId, userId, on) =>
      changeFlag({
        chatId,
        target: userId,
        flag: 'blocked',
        on,
        send: (session) => (on ? session.block(userId) : session.unblock(userId)),
      }),
    hideChat: (chatId) => withoutMedia(api().hideChat(chatId)),
    clearAll: (chatId) => withoutMedia(api().clearAll(chatId)),
    rename: (chatId, title) =>
      updateMetadata(engine, chatId, 'name', title, (session, signal) =>
        session.rename(chatId, title, signal),
      ),
    setAbout: (chatId, about) =>
      updateMetadata(engine, chatId, 'bio', about, (session, signal) =>
        session.setAbout(chatId, about, signal),
      ),
    async setChatPhoto(chatId, photo) {
      const { bytes, type } = photo ?? {};
      if (bytes && type) await api().setChatAvatar(chatId, bytes, type);
      else await api().removeChatAvatar(chatId);
      engine.kickPass();
    },
    setRetention: (chatId, retention) => changeSettings(chatId, { retention }),
    setStorage: (chatId, storage) => changeSettings(chatId, { storage }),
    setProtect: (chatId, on) => thenPass(api().protectConversation(chatId, on)),
    setHistoryShare: (chatId, on) => thenPass(api().setHistoryShare(chatId, on)),
    pin: (chatId, id, pinnedId, onError) => void pinMessage(chatId, id, pinnedId, onError),
    createDirect: async (userId) => (await thenPass(api().create('direct', [userId], ''))).id,
    createGroup: (title, memberIds, about = '') => create('group', title, memberIds, about),
    createChannel: (title, about = '') => create('channel', title, [], about),
    acceptInvite: async (token) => (await thenPass(api().acceptInvite(token))).conversationId,
    addMembers: (chatId, userIds) => thenPass(api().addMembers(chatId, userIds)),
    removeMember: (chatId, userId) => thenPass(api().removeMember(chatId, userId)),
    setRole: (chatId, userId, role) => thenPass(api().setRole(chatId, userId, role)),
    leave: (chatId) => goAway(chatId, () => api().removeMember(chatId)),
    deleteGroup: (chatId) => goAway(chatId, () => api().deleteGroup(chatId)),
  };
}
