/**
 * Actions on a chat as a whole. Each sends one request and then starts a pass, which shows the
 * result. Only muting, pinning, archiving and blocking are shown before the server answers.
 */
import { ApiError, isAbortError } from '#/base/errors';
import { createKeyedSerial } from '#/base/serial';
import { requestThenPass } from '#/engine/accountWork';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { ChatApi } from '#/net/types';
import { type HistorySettings, saveSettings } from './chatSettings';
import { createFlagChanges } from './optimisticFlag';
import { updateMetadata } from './updateMetadata';

const PIN_REFUSED = new Map([
  [403, 'mob.chat.pinAdminOnly'],
  [404, 'shared.message.notOnServer'],
]);

const serial = createKeyedSerial();

/** Keeps quick changes of one setting in order. A request that waited checks its account again. */
function inTurn(engine: Engine, setting: string, send: (api: ChatApi) => Promise<void>) {
  const { check } = engine.sendOwner();
  return serial(`${engine.input.meId}/${setting}`, () => {
    check();
    return send(engine.input.api);
  });
}

async function setMuted(engine: Engine, chatId: string, muted: boolean) {
  if (!engine.input.enabled) return;
  engine.changeChat(chatId, ({ muted: _, ...row }) => (muted ? { ...row, muted } : row));
  await inTurn(engine, `${chatId}/muted`, (api) => api.mute(chatId, muted)).catch(() => {
    // The pass below shows the server's value again.
  });
  engine.countEdit();
  engine.kickPass();
}

async function changeSettings(engine: Engine, chatId: string, change: Partial<HistorySettings>) {
  await saveSettings(engine, chatId, change);
  engine.state.loadedRev.delete(chatId);
  engine.kickPass();
}

/** For requests that remove a chat's content: its pictures must not be served from the cache. */
const requestThenClearMedia = (engine: Engine, request: (api: ChatApi) => Promise<void>) =>
  requestThenPass(engine, async (api) => {
    await request(api);
    void api.clearMediaCache();
  });

async function pinMessage(
  engine: Engine,
  ...[chatId, id, pinnedId, onError]: Parameters<ChatOperations['pin']>
) {
  try {
    await inTurn(engine, `${chatId}/pin`, (api) => api.pin(chatId, id === pinnedId ? '' : id));
    engine.kickPass();
  } catch (error) {
    if (isAbortError(error)) return;
    if (onError) return onError(error);
    const key = error instanceof ApiError && PIN_REFUSED.get(error.status);
    if (key) engine.notice(t(key));
  }
}

function createFlagActions(engine: Engine) {
  const changeFlag = createFlagChanges(engine);
  return {
    setMuted: (chatId, muted) => setMuted(engine, chatId, muted),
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
  } satisfies Partial<ChatOperations>;
}

export function createChatActions(engine: Engine) {
  const request = (send: (api: ChatApi) => Promise<unknown>) =>
    requestThenPass(engine, async (api) => void (await send(api)));
  return {
    ...createFlagActions(engine),
    hideChat: (chatId) => requestThenClearMedia(engine, (api) => api.hideChat(chatId)),
    clearAll: (chatId) => requestThenClearMedia(engine, (api) => api.clearAll(chatId)),
    rename: (chatId, title) =>
      updateMetadata(engine, chatId, 'name', title, (session, signal) =>
        session.rename(chatId, title, signal),
      ),
    setAbout: (chatId, about) =>
      updateMetadata(engine, chatId, 'bio', about, (session, signal) =>
        session.setAbout(chatId, about, signal),
      ),
    setChatPhoto: (chatId, photo) =>
      request((api) =>
        photo ? api.setChatAvatar(chatId, photo.bytes, photo.type) : api.removeChatAvatar(chatId),
      ),
    setRetention: (chatId, retention) => changeSettings(engine, chatId, { retention }),
    setStorage: (chatId, storage) => changeSettings(engine, chatId, { storage }),
    setProtect: (chatId, on) => request((api) => api.protectConversation(chatId, on)),
    setHistoryShare: (chatId, on) => request((api) => api.setHistoryShare(chatId, on)),
    pin: (...args) => void pinMessage(engine, ...args),
  } satisfies Partial<ChatOperations>;
}
