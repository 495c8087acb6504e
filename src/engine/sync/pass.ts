/**
 * One sync pass: reads what changed on the server, updates the store, and publishes the rows.
 * The order of the steps matters, because each may rely on those before it.
 */
import { msLeft } from '#/base/wait';
import { endUnansweredWaits, nextTryMs } from '#/engine/device/deviceBackoff';
import { markOpenChat, sendReads } from '#/engine/reads/readMarks';
import { resumeOpening } from '#/engine/sealed/acceptKeys';
import { isReportDue, reportUnopened } from '#/engine/sealed/reportUnopened';
import type { Engine } from '#/engine/types';
import { announceIncoming } from './announceIncoming';
import { paintFirst, restoreUnsent, showKept } from './firstPaint';
import {
  loadGoneLists,
  loadStoredStates,
  moveEncryptedToDevice,
  noteMissingChats,
  readConversations,
  resetNewChats,
  showFirstList,
} from './listSteps';
import type { Pass } from './passState';
import { readOpenChat } from './readOpenChat';
import {
  askMissingExits,
  expireRemovedPreviews,
  keepRemovedGroups,
  syncRemovedStores,
} from './removedGroups';
import { type SyncRun, today } from './runState';
import { showNews } from './showNews';
import { isNewList, showRows } from './showRows';
import { syncStores } from './syncStores';

const STREAMING_MS = 25_000;
const PAUSED_MS = 30_000;
const POLLING_MS = 3_000;
const RELOAD_MS = 5_000;

/** A step that sets `nextInMs` ends the pass. */
type Step = (pass: Pass) => Promise<unknown> | unknown;

const STEPS: readonly Step[] = [
  saveUnsent,
  waitForFirstPaint,
  openAcceptedMessages,
  readConversations,
  endOutage,
  noteMissingChats,
  keepRemovedGroups,
  askMissingExits,
  resetNewChats,
  moveEncryptedToDevice,
  loadGoneLists,
  showFirstList,
  sendWaitingTexts,
  loadStoredStates,
  showNews,
  syncStores,
  syncRemovedStores,
  expireRemovedPreviews,
  readOpenChat,
  markOpenChatRead,
  sendReadMarks,
  flushReactions,
  reportUnopenedMessages,
  noteNewDay,
  showRows,
  announceIncoming,
  saveList,
  goLive,
  showUnsent,
  planNextPass,
];

function saveUnsent({ engine }: Pass) {
  void engine.queues.outbox.save();
}

async function waitForFirstPaint({ engine, run }: Pass) {
  await engine.queues.reads.load();
  await run.firstPaint;
  if (run.isPaintDue && !run.live) await paintFirst(engine, run);
}

/**
 * Goes on with messages whose keys were accepted. Before the list is read, because it works offline,
 * and not awaited, because their attachments may have to be downloaded.
 */
function openAcceptedMessages({ engine, run }: Pass) {
  const open = async () => {
    if (await resumeOpening(engine)) await showKept(engine, run);
  };
  open().catch(() => {
    // The accepted devices stay listed, and a later pass tries again.
  });
}

/** The server has answered after failed passes: whatever waited only for that goes on. */
function endOutage({ engine, run }: Pass) {
  if (run.failures === 0) return;
  endUnansweredWaits(run);
  engine.parts.holds.endOutage();
}

function markOpenChatRead({ engine, run, openId, reloadFailed }: Pass) {
  if (engine.input.activeId === openId) return markOpenChat(engine, run, reloadFailed);
  // A chat that was opened during the read must not count as read before the next pass has loaded it.
  run.lastPassOpenId = undefined;
}

function sendReadMarks({ engine, run, list }: Pass) {
  sendReads(engine, run, list);
}

/** Before chats catch up, and not awaited: both can take long. */
function sendWaitingTexts({ engine, run }: Pass) {
  const { texts } = engine.parts;
  if (run.failures > 0) texts.retryLeft(true);
  else texts.sendWaiting();
}

function flushReactions({ engine }: Pass) {
  engine.parts.reactions.flushReactionOutbox().catch(() => {
    // The reaction outbox could not be read; every pass tries again.
  });
}

function reportUnopenedMessages({ engine, run }: Pass) {
  const chatId = isReportDue(engine);
  if (chatId) void reportUnopened(engine, run, chatId);
}

function noteNewDay({ engine, run }: Pass) {
  if (run.dayStamp === today()) return;
  run.dayStamp = today();
  engine.state.outdated.dayChanged();
  run.lastPublished = undefined;
}

function saveList(pass: Pass) {
  const { engine, run, list } = pass;
  if (isNewList(pass) && engine.input.local) run.savedList.save(engine.input.local, list);
  run.lastPublished = list;
}

async function goLive({ engine, run, known }: Pass) {
  if (run.live) return;
  run.live = true;
  run.isOutboxUnread = true;
  await engine.queues.outbox
    .place((id) => known.get(id)?.lastSeq)
    .catch(() => {
      // Entries without a position are shown at the end of their chat.
    });
}

function showUnsent({ engine, run }: Pass) {
  if (run.isOutboxUnread) void restoreUnsent(engine, run);
}

function planNextPass(pass: Pass) {
  const { streaming } = pass.run;
  const delay = streaming ? STREAMING_MS : pass.engine.state.paused ? PAUSED_MS : POLLING_MS;
  const retryMs = pass.reloadFailed ? RELOAD_MS : Number.POSITIVE_INFINITY;
  const ackMs = pass.run.pulled.size > 0 ? msLeft(pass.run.ackWait) : 0;
  pass.nextInMs = Math.min(delay, retryMs, nextTryMs(pass.run), ackMs || delay);
}

/** Returns the delay until the next pass. Rejects with the error of the first step that fails. */
export async function runPass(engine: Engine, run: SyncRun): Promise<number | undefined> {
  const pass: Pass = {
    engine,
    run,
    previous: engine.state.knownChats,
    known: engine.state.knownChats,
    list: [],
    reloadFailed: false,
  };
  try {
    for (const step of STEPS) {
      await step(pass);
      if (run.signal.aborted) return undefined;
      if (pass.nextInMs !== undefined) break;
    }
    return pass.nextInMs;
  } catch (error) {
    // This pass has not shown it, so the next one reads it again.
    if (pass.history && !run.signal.aborted) engine.state.outdated.historyChanged(pass.history.id);
    throw error;
  }
}
