/**
 * The messenger engine of the signed-in account. It runs without a screen: hand it the latest input
 * with `update` and it starts, changes and stops itself; `LiveChats` is what everybody calls.
 */
import { createListeners, type Off } from '#/base/listeners';
import { UnopenedReports } from '#/crypto/unopenedReports';
import { t } from '#/i18n/t';
import { createWorkKeeper, makeSendOwner } from './accountWork';
import { createChatActions } from './actions/chatActions';
import { forgetPolls } from './actions/polls';
import { createQuickActions } from './actions/quickActions';
import { createSpaceActions } from './actions/spaceActions';
import { createLocalClearing } from './device/localClearing';
import { createEngineState } from './engineState';
import { withReplaced } from './history/historyPaging';
import { createLoadOlder } from './history/loadOlder';
import { showStoredHistory, unloadReopened } from './history/openChat';
import type { ChatOperations, EngineInput, LiveChats } from './liveChats.types';
import { createReactionOutbox } from './reactions/reactionOutbox';
import { createReactions } from './reactions/reactions';
import { createReadQueue } from './reads/readQueue';
import { withMessage, withRow } from './rows';
import { createDeviceSchedule } from './schedule/deviceSchedule';
import { createScheduling } from './schedule/scheduling';
import { createEncryption } from './sealed/encryption';
import { type KeyRegistration, keepRegistered } from './sealed/keyRegistration';
import { createDeleteMessages } from './sending/deleteMessages';
import { createEditMessage } from './sending/editMessage';
import { createOutbox } from './sending/outbox';
import { createFileSending } from './sending/sendFiles';
import { createSendHolds } from './sending/sendHolds';
import { createTextSending } from './sending/sendText';
import { type RunHandle, startRun } from './sync/syncRun';
import { createTyping } from './sync/typing';
import type { Engine, EngineParts, EngineState, StoreQueues } from './types';

const DUE_EVERY_MS = 10_000;
const SWEEP_EVERY_MS = 15 * 60_000;

export interface LiveChatsEngine {
  /** Call it with every change of the input; equal members change nothing. */
  update(input: EngineInput): void;
  subscribe(listener: () => void): Off;
  /** The same object until one of its flags changes. */
  snapshot(): LiveChats;
  stop(): void;
}

const queuesOf = ({ local }: EngineInput): StoreQueues => ({
  reads: createReadQueue(local),
  outbox: local && createOutbox(local),
  schedule: local && createDeviceSchedule(local),
  reactions: local && createReactionOutbox(local),
});

export function createLiveChats(first: EngineInput): LiveChatsEngine {
  const listeners = createListeners();
  let input: EngineInput = { ...first, enabled: false };
  let state: EngineState = createEngineState();
  let queues = queuesOf(input);
  let handle: RunHandle | undefined;
  let registration: KeyRegistration | undefined;
  let lastOpened: string | undefined;
  let timers: ReturnType<typeof setInterval>[] = [];
  let offline = false;

  const engine: Engine = {
    get input() {
      return input;
    },
    get state() {
      return state;
    },
    get queues() {
      return queues;
    },
    get parts() {
      return parts;
    },
    get live() {
      return handle?.run.live ?? false;
    },
    get isSyncFailing() {
      return (handle?.run.failures ?? 0) > 0;
    },
    unopened: new UnopenedReports(),
    sendOwner: () => makeSendOwner(engine),
    captureAccountWork: () => work.capture(),
    kickPass: () => handle?.kickPass(),
    reloadChat(chatId) {
      state.localEdits += 1;
      state.loadedRev.delete(chatId);
      engine.kickPass();
    },
    countEdit() {
      state.localEdits += 1;
    },
    changeChat(chatId, change) {
      state.localEdits += 1;
      input.setChats((rows) => withRow(rows, chatId, change));
    },
    changeMessage(chatId, messageId, change) {
      engine.changeChat(chatId, (row) => withMessage(row, messageId, change));
    },
    showStored(chatId, message) {
      const cache = state.historyPages.get(chatId);
      const changed = new Map([[message.id, message]]);
      if (cache) state.historyPages.set(chatId, withReplaced(cache, changed));
      if (state.devicePreviews.get(chatId)?.id === message.id) {
        state.devicePreviews.set(chatId, message);
      }
      state.loadedRev.delete(chatId);
      const reactions = reactionsShown(message.reactions, input.meId);
      engine.changeMessage(chatId, message.id, ({ reactions: _, ...row }) => ({
        ...row,
        ...(reactions && { reactions }),
      }));
      state.forceMerge = true;
    },
    notice: (text) => input.onNotice?.(text),
  };
  const work = createWorkKeeper(engine);
  const parts: EngineParts = {
    holds: createSendHolds(),
    texts: createTextSending(engine),
    files: createFileSending(engine),
    typing: createTyping(engine),
    reactions: createReactions(engine),
    scheduling: createScheduling(engine),
  };

  const operations: ChatOperations = {
    ...createChatActions(engine),
    ...createSpaceActions(engine),
    ...createEncryption(engine),
    ...createLocalClearing(engine),
    ...createQuickActions(engine),
    edit: createEditMessage(engine),
    remove: createDeleteMessages(engine),
    loadOlder: createLoadOlder(engine),
    send: (chatId, text, replyTo, options) => parts.texts.send(chatId, text, replyTo, options),
    sendFile: parts.files.sendFile,
    cancelUpload: parts.files.cancelUpload,
    react: parts.reactions.react,
    typing: parts.typing.typing,
    stopTyping: parts.typing.stopTyping,
    scheduleApi: parts.scheduling.scheduleApi,
    sendDueScheduled: parts.scheduling.sendDueScheduled,
    pause() {
      state.paused = true;
      handle?.pause();
    },
    resume() {
      state.paused = false;
      parts.reactions.retryNow();
      handle?.resume();
      registration?.retryNow();
    },
  };

  const makeSnapshot = (): LiveChats => ({
    ...operations,
    live: engine.live,
    offline,
    canCreateChannels: input.api.canCreateChannels(),
  });
  let shown = makeSnapshot();

  function show() {
    const next = makeSnapshot();
    const isSame =
      next.live === shown.live &&
      next.offline === shown.offline &&
      next.canCreateChannels === shown.canCreateChannels;
    if (isSame) return;
    shown = next;
    listeners.notify();
  }

  function sendDue() {
    if (queues.schedule && input.e2ee) parts.scheduling.sendDueScheduled().catch(() => {});
  }

  function goneLive() {
    lastOpened = undefined;
    const sweep = () => void input.api.sweepMediaCache();
    sweep();
    sendDue();
    timers = [setInterval(sweep, SWEEP_EVERY_MS), setInterval(sendDue, DUE_EVERY_MS)];
    openedChat();
    show();
  }

  function stopRun() {
    if (!handle) return;
    handle.stop();
    handle = undefined;
    for (const timer of timers) clearInterval(timer);
    timers = [];
    offline = false;
    state = createEngineState(state.paused);
    lastOpened = undefined;
    engine.unopened.clear();
    parts.typing.clear();
    parts.holds.clear();
    parts.texts.reset();
    forgetPolls();
  }

  function startIfSignedIn() {
    if (!input.enabled || !input.meId) return;
    handle = startRun(engine, {
      onLive: goneLive,
      onOffline(isOffline) {
        offline = isOffline;
        show();
      },
    });
  }

  function openedChat() {
    const chatId = input.activeId;
    if (!handle) return;
    if (!engine.live) {
      handle.showStoredEarly();
      return;
    }
    if (chatId && chatId !== lastOpened) {
      // What the first chat of a run shows was read a moment ago.
      if (lastOpened && !offline) unloadReopened(engine, chatId);
      lastOpened = chatId;
    }
    if (chatId) void showStoredHistory(engine, chatId);
    engine.kickPass();
  }

  function keepKeysRegistered() {
    registration?.stop();
    const { enabled, meId, e2ee } = input;
    const onLimit = () => engine.notice(t('shared.groupE2ee.deviceLimit'));
    registration = enabled && meId && e2ee ? keepRegistered(e2ee, onLimit) : undefined;
  }

  function adoptStore() {
    queues = queuesOf(input);
    const { api, local } = input;
    api.setLocalMedia(
      local ? { getMedia: (id) => local.getMedia(id), hasMedia: (id) => local.hasMedia(id) } : null,
    );
  }

  function refreshSchedule() {
    if (input.enabled && queues.schedule) parts.scheduling.refresh().catch(() => {});
    else parts.scheduling.clear();
  }

  function update(next: EngineInput) {
    const before = input;
    const differs = (...keys: (keyof EngineInput)[]) =>
      keys.some((key) => before[key] !== next[key]);
    const isOther = differs('api', 'meId', 'local', 'enabled');
    if (isOther) work.stop();
    if (isOther || differs('setChats')) stopRun();
    if (differs('api', 'local')) before.api.setLocalMedia(null);
    input = next;
    if (differs('meId')) parts.files.cancelAll();
    if (differs('api', 'local') || before === initial) adoptStore();
    if (differs('enabled', 'local')) refreshSchedule();
    if (!handle) startIfSignedIn();
    else if (differs('activeId')) openedChat();
    if (differs('enabled', 'meId', 'e2ee')) {
      keepKeysRegistered();
      if (next.e2ee) engine.kickPass();
    }
    show();
  }
  const initial = input;

  update(first);
  return {
    update,
    subscribe: listeners.subscribe,
    snapshot: () => shown,
    stop() {
      update({ ...input, enabled: false });
      parts.files.cancelAll();
    },
  };
}

/** Reactions as rows have them: the user is "me". */
function reactionsShown(reactions: Record<string, string[]> | undefined, meId?: string) {
  if (!reactions) return undefined;
  const asShown = (id: string) => (id === meId ? 'me' : id);
  return Object.fromEntries(
    Object.entries(reactions).map(([emoji, users]) => [emoji, users.map(asShown)]),
  );
}
