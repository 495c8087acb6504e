/**
 * Actions on a chat as a whole. Each sends one request and then starts a pass, which shows the
 * result. Only muting, pinning, archiving and blocking are shown before the server answers.
 */
import { ApiError, isAbortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { createKeyedSerial } from '#/base/serial';
import { requestThenPass } from '#/engine/accountWork';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatApi, SendSession } from '#/net/types';
import { type HistorySettings, saveSettings } from './chatSettings';
import { createFlagChanges } from './optimisticFlag';
import { updateMetadata } from './updateMetadata';

/**
 * Refusals that are explained to the user. Any other status, and an error that is no `ApiError`,
 * finds no key here and stays without a notice.
 */
const PIN_REFUSED = new Map<number, TextKey>([
  [403, 'mob.chat.pinAdminOnly'],
  [404, 'shared.message.notOnServer'],
]);

/** One request at a time for each user and chat, so that the last pin wins. */
const inTurn = createKeyedSerial();

/**
 * If saving fails, the error goes to the caller and neither the mark nor the pass happens.
 */
async function changeSettings(engine: Engine, chatId: ChatId, change: Partial<HistorySettings>) {
  await saveSettings(engine, chatId, change);
  engine.state.outdated.historyChanged(chatId);
  engine.kickPass();
}

/** For requests that remove a chat's content: its pictures must not be served from the cache. */
const requestThenClearMedia = (engine: Engine, request: (api: ChatApi) => Promise<void>) =>
  requestThenPass(engine, async (api) => {
    // The cache is cleared only once the server has agreed, so a failed request leaves the
    // pictures alone. The caller does not wait for the clearing.
    await request(api);
    void api.clearMediaCache();
  });

/**
 * Works as a toggle: if `id` is already the pinned message, an empty id is sent in its place.
 * Failures in the request end here and don't reach the caller as a rejection.
 */
async function pinMessage(
  engine: Engine,
  ...[chatId, id, pinnedId, onError]: Parameters<ChatOperations['pin']>
) {
  const { check } = engine.sendOwner();
  try {
    // The queue is shared by all engines in this module, so the key needs the user as well as the
    // chat.
    await inTurn(`${engine.input.meId}/${chatId}`, () => {
      // An earlier pin may have kept this one waiting while the account changed. Without this
      // check, the request would go out through `engine.input.api` for the wrong user.
      check();
      return engine.input.api.pin(chatId, id === pinnedId ? '' : id);
    });
    engine.kickPass();
  } catch (error) {
    // Cancelled work is no failure to report, so this comes before `onError`, which in turn
    // replaces the notice.
    if (isAbortError(error)) return;
    if (onError) return onError(error);
    const key = error instanceof ApiError && PIN_REFUSED.get(error.status);
    if (key) engine.notice(t(key));
  }
}

/**
 * The setters share one `changeFlag`, because it holds the queue and the marks by which
 * overlapping changes of a flag find each other.
 */
function createFlagActions(engine: Engine) {
  const changeFlag = createFlagChanges(engine);
  const setter =
    (
      flag: 'muted' | 'pinned' | 'archived',
      send: (api: SendSession, chatId: ChatId, on: boolean) => Promise<void>,
    ) =>
    (chatId: ChatId, on: boolean) =>
      changeFlag({ chatId, target: chatId, flag, on, send: (api) => send(api, chatId, on) });
  return {
    setMuted: setter('muted', (api, ...change) => api.mute(...change)),
    setPinned: setter('pinned', (api, ...change) => api.pinChat(...change)),
    setArchived: setter('archived', (api, ...change) => api.archiveChat(...change)),
    // The target is the user and not the chat, so blocking the same person from two chats uses one
    // queue and one mark.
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
  // Drops the server's answer, so that these actions resolve to nothing.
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
    // Without a photo, the present one is removed.
    setChatPhoto: (chatId, photo) =>
      request((api) =>
        photo ? api.setChatAvatar(chatId, photo.bytes, photo.type) : api.removeChatAvatar(chatId),
      ),
    // Only the changed field is passed; `saveSettings` fills in the other, so changing the
    // retention keeps the storage choice.
    setRetention: (chatId, retention) => changeSettings(engine, chatId, { retention }),
    setStorage: (chatId, storage) => changeSettings(engine, chatId, { storage }),
    setProtect: (chatId, on) => request((api) => api.protectConversation(chatId, on)),
    setHistoryShare: (chatId, on) => request((api) => api.setHistoryShare(chatId, on)),
    pin: (...args) => void pinMessage(engine, ...args),
  } satisfies Partial<ChatOperations>;
}
