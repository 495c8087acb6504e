/**
 * One pass: reads what changed, brings the stores in step, and shows it. The order of the steps is
 * the rule: each one may rely on those before it.
 */
import { ApiError, isAbortError } from '#/base/errors';
import { saveSettings } from '#/engine/actions/chatSettings';
import {
  applyClear,
  isHeldBack,
  isInStep,
  keptSeconds,
  needsClear,
  pruneDevice,
  syncKeptChat,
} from '#/engine/device/deviceSync';
import { loadGone, markGone } from '#/engine/device/goneHere';
import { withLast } from '#/engine/device/removedChats';
import { emptyHistory, loadedMessages, reloadHistory } from '#/engine/history/historyPaging';
import { createPageReader } from '#/engine/history/historyReader';
import { markOpenChat, sendReads } from '#/engine/reads/readMarks';
import { isReportDue, reportUnopened } from '#/engine/sealed/reportUnopened';
import type { Engine } from '#/engine/types';
import type { LocalStore } from '#/store/types';
import { applyGone } from './goneCheck';
import { isDeviceKept, withoutSealed } from './keptView';
import { readList } from './listReading';
import type { Pass } from './passState';
import { publish } from './publish';
import {
  askMissingExits,
  expireRemovedPreviews,
  keepRemovedGroups,
  syncRemovedStores,
} from './removedGroups';
import type { SyncRun } from './runState';
import { keepSame } from './sameRecord';
import { showRows } from './showRows';

const PRUNE_EVERY_MS = 120_000;
const DEVICE_PAGE = 100;
const SERVER_PAGE = 60;
const REMOVED_MESSAGES = 200;
/** Below every revision. */
const READING = -1;

type Step = (pass: Pass) => Promise<unknown> | unknown;

const STEPS: readonly Step[] = [
  waitForFirstPaint,
  readConversations,
  noteMissingChats,
  keepRemovedGroups,
  askMissingExits,
  startNewChatsClean,
  moveEncryptedToDevice,
  loadGoneLists,
  showFirstList,
  syncStores,
  syncRemovedStores,
  expireRemovedPreviews,
  readOpenChat,
  markOpenChatRead,
  sendReadMarks,
  resendAfterBackoff,
  resendAfterSilence,
  flushReactions,
  reportUnopenedMessages,
  showRows,
];

async function waitForFirstPaint({ engine, run }: Pass) {
  await engine.queues.reads.load();
  await run.firstPaint;
}

async function readConversations(pass: Pass) {
  const { engine, run } = pass;
  const { api, local } = engine.input;
  pass.editsAtStart = engine.state.localEdits;
  run.readsConfirmed.clear();
  // Taken out before they are read: an event during the read counts for the next pass.
  const ids = [...run.changedIds];
  // What met no server goes out again when one has answered: a kept list is no answer.
  const needFull = run.needFull || engine.state.resendDue === true;
  run.changedIds = new Set();
  run.needFull = false;
  const memo = run.listMemo;
  try {
    run.listMemo = await readList({
      memo,
      ids,
      needFull,
      now: Date.now(),
      full: () => api.list(run.signal),
      one: (id) => api.conversation(id, run.signal),
    });
  } catch (error) {
    for (const id of ids) run.changedIds.add(id);
    run.needFull = true;
    throw error;
  }
  pass.isWholeRead = run.listMemo.at !== memo?.at;
  const pinned = await run.pins.apply(local ?? null, run.listMemo.raw);
  pass.previous = engine.state.knownChats;
  pass.list = sameList(run, pass.previous, pinned);
  const isSame = pass.list.length === pass.previous.size && pass.list === run.lastPublished;
  pass.known = isSame ? pass.previous : new Map(pass.list.map((chat) => [chat.id, chat]));
  if (!run.signal.aborted) engine.state.knownChats = pass.known;
}

/** The list object tells the later steps whether anything changed, so an equal one gives way. */
function sameList(run: SyncRun, previous: Pass['previous'], pinned: Pass['list']) {
  const before = run.listSeen;
  if (before?.pinned === pinned) return before.list;
  const list = keepSame(previous, pinned);
  const isSame =
    before?.list.length === list.length && list.every((chat, at) => chat === before.list[at]);
  run.listSeen = { pinned, list: isSame ? before.list : list };
  return run.listSeen.list;
}

function noteMissingChats({ engine, run, previous, known, list }: Pass) {
  const isMissing = [...previous.keys()].some((id) => !known.has(id));
  if (!run.live || isMissing) engine.state.goneCheckDue = true;
  const isCleared = list.some(
    (chat) => (chat.clearedSeq ?? 0) > (previous.get(chat.id)?.clearedSeq ?? chat.clearedSeq ?? 0),
  );
  if (run.live && (isMissing || isCleared)) void engine.input.api.sweepMediaCache();
  if (engine.state.goneCheckDue) void applyGone(engine, run);
}

/** A chat that appeared, or came back, is not taken for the one that was here before. */
function startNewChatsClean({ engine, run, previous, list }: Pass) {
  if (!run.live) return;
  const { state } = engine;
  for (const { id } of list) {
    if (previous.has(id)) continue;
    state.loadedRev.delete(id);
    state.historyPages.delete(id);
    state.fetchedSeq.delete(id);
    state.devicePreviews.delete(id);
    state.reportScanSeq.delete(id);
  }
}

/** Encrypted chats keep their history on the devices, whoever turned encryption on. */
function moveEncryptedToDevice({ engine, list }: Pass) {
  const { deviceSwitchAsked } = engine.state;
  for (const chat of list) {
    // Whoever comes back to a group finds their choice forgotten: then it is asked for again.
    if (isDeviceKept(chat)) deviceSwitchAsked.delete(chat.id);
    if (!chat.e2ee || isDeviceKept(chat) || deviceSwitchAsked.has(chat.id)) continue;
    deviceSwitchAsked.add(chat.id);
    saveSettings(engine, chat.id, { storage: 'device' }).then(
      () => engine.kickPass(),
      () => deviceSwitchAsked.delete(chat.id),
    );
  }
}

async function prune(engine: Engine, run: SyncRun, store: LocalStore, chat: Pass['list'][number]) {
  if (Date.now() - (run.lastPrune.get(chat.id) ?? 0) <= PRUNE_EVERY_MS) return;
  run.lastPrune.set(chat.id, Date.now());
  await pruneDevice(engine, store, chat).catch(() => {});
}

async function loadGoneLists({ engine, list }: Pass) {
  const { local } = engine.input;
  if (local) await loadGone(local, list, engine.state.goneLists);
}

/** On a new device no saved list stands there, and pulling hundreds of chats takes its time. */
function showFirstList({ engine, run, previous, list }: Pass) {
  if (run.live || run.restoredList || previous.size > 0) return;
  const { goneLists } = engine.state;
  const shown = list.map((chat) => withoutSealed(markGone(chat, goneLists)));
  publish(engine, run, shown);
}

async function syncStores(pass: Pass) {
  const { engine, run, list } = pass;
  const store = engine.input.local;
  if (!store) return;
  for (const chat of list) {
    if (run.signal.aborted) return;
    if (needsClear(engine, chat)) await applyClear(engine, store, chat).catch(() => {});
    if (isDeviceKept(chat) && !isInStep(engine, run, chat)) {
      if (isHeldBack(run, chat)) continue;
      const result = await syncKeptChat(engine, run, store, chat);
      if (result === 'failed') continue;
      if (result) pass.forced = true;
    }
    if (keptSeconds(chat) > 0) await prune(engine, run, store, chat);
  }
}

async function readRemovedChat(pass: Pass, store: LocalStore, chat: Pass['list'][number]) {
  const { loadedRev } = pass.engine.state;
  if (!isDeviceKept(chat) || loadedRev.has(chat.id)) return;
  const stored = await store.list(chat.id, REMOVED_MESSAGES).catch(() => []);
  pass.history = { id: chat.id, messages: withLast(stored, chat.last) };
  loadedRev.set(chat.id, chat.rev);
}

async function readOpenChat(pass: Pass) {
  const { engine, run } = pass;
  const { activeId, api, local: store } = engine.input;
  const { loadedRev, historyPages, removedChats } = engine.state;
  const chat = activeId ? pass.known.get(activeId) : undefined;
  const removed = activeId && !chat ? removedChats.get(activeId) : undefined;
  if (removed && store) await readRemovedChat(pass, store, removed);
  if (!chat || chat.kind === 'space' || (loadedRev.get(chat.id) ?? -1) >= chat.rev) return;
  const size = store && isDeviceKept(chat) ? DEVICE_PAGE : SERVER_PAGE;
  const read = createPageReader({ api, store, chat, size, signal: run.signal });
  // Whoever takes this mark away meanwhile has changed something that we may have missed.
  loadedRev.set(chat.id, READING);
  try {
    const latest = () => historyPages.get(chat.id) ?? emptyHistory;
    const cache = await reloadHistory(latest, read);
    if (run.signal.aborted) return;
    historyPages.set(chat.id, cache);
    pass.history = { id: chat.id, messages: loadedMessages(cache) };
    if (loadedRev.has(chat.id)) loadedRev.set(chat.id, chat.rev);
  } catch (error) {
    loadedRev.delete(chat.id);
    const isForAll = error instanceof ApiError && (error.status === 401 || error.status === 429);
    if (isForAll || isAbortError(error)) throw error;
    pass.reloadFailed = true;
    return;
  }
  // An own sealed message comes back without its text: the outbox still has it.
  const confirmed = pass.history.messages.filter((row) => !row.enc || row.secure);
  await engine.queues.outbox?.forget(confirmed.map(({ id }) => id)).catch(() => {});
}

function markOpenChatRead({ engine, run, reloadFailed }: Pass) {
  return markOpenChat(engine, run, reloadFailed);
}

function sendReadMarks({ engine, run, list }: Pass) {
  sendReads(engine, run, list);
}

function resendAfterBackoff({ engine }: Pass) {
  return engine.state.resendBackoff ? engine.parts.texts.resendUnsent() : undefined;
}

/** This pass has read from the server: what met none before is worth another try, or new ones. */
function resendAfterSilence({ engine, run }: Pass) {
  const { texts } = engine.parts;
  const isBack = run.failures > 0;
  if (isBack) texts.forgetTries();
  if (isBack || engine.state.resendDue) void texts.resendUnsent();
}

function flushReactions({ engine }: Pass) {
  engine.parts.reactions.flushReactionOutbox().catch(() => {});
}

function reportUnopenedMessages({ engine, run }: Pass) {
  const chatId = isReportDue(engine);
  if (chatId) void reportUnopened(engine, run, chatId);
}

/** What a failed pass has read or changed already is shown by the next one. */
function keepForNextPass(pass: Pass) {
  const { state } = pass.engine;
  if (pass.forced || pass.removedChanged) state.forceMerge = true;
  if (pass.history) state.loadedRev.delete(pass.history.id);
}

/** Gives the delay until the next pass; fails as its first failing step does. */
export async function runPass(engine: Engine, run: SyncRun): Promise<number | undefined> {
  const pass: Pass = {
    engine,
    run,
    previous: engine.state.knownChats,
    known: engine.state.knownChats,
    list: [],
    editsAtStart: engine.state.localEdits,
    isWholeRead: false,
    forced: engine.state.forceMerge,
    removedChanged: false,
    reloadFailed: false,
  };
  engine.state.forceMerge = false;
  try {
    for (const step of STEPS) {
      await step(pass);
      if (run.signal.aborted) return undefined;
    }
    return pass.nextInMs;
  } catch (error) {
    if (!run.signal.aborted) keepForNextPass(pass);
    throw error;
  }
}
