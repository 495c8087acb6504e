/**
 * Starts and stops the engine's sync run, together with the periodic jobs and the handling of opened
 * chats that only apply while a run is live.
 */
import type { ChatId } from '#/base/ids';
import { checkReopened, showStoredHistory, unloadReopened } from '#/engine/history/openChat';
import { markShown, unmarkUnseen } from '#/engine/reads/readMarks';
import type { Engine } from '#/engine/types';
import { dropFailedReads, readOpened } from './historyReads';
import { forgetPresence } from './presence';
import { type RunHandle, startRun } from './syncRun';

const DUE_EVERY_MS = 10_000;
const SWEEP_EVERY_MS = 15 * 60_000;

export interface RunControl extends RunHandle {
  readonly offline: boolean;
  /** Call it when `activeId` has changed. */
  onChatOpened(): void;
}

function sendDue({ queues, input, parts }: Engine) {
  if (!queues.schedule || !input.e2ee) return;
  parts.scheduling.sendDueScheduled().catch(() => {
    // The messages stay in the schedule, and this runs again in ten seconds.
  });
}

function startPeriodicJobs(engine: Engine, runStop: AbortSignal) {
  const jobs = [
    { run: () => void engine.input.api.sweepMediaCache(), everyMs: SWEEP_EVERY_MS },
    { run: () => sendDue(engine), everyMs: DUE_EVERY_MS },
  ];
  for (const { run, everyMs } of jobs) {
    run();
    const timer = setInterval(run, everyMs);
    runStop.addEventListener('abort', () => clearInterval(timer), { once: true });
  }
}

/** `onChange` is called when the run goes live, and after passes that may have changed `offline`. */
export function startRunControl(engine: Engine, onChange: () => void): RunControl {
  let offline = false;
  let lastOpened: string | undefined;
  let openId: ChatId | undefined;

  /** The open chat counts as read because the user sees it, but perhaps it has not loaded yet. */
  function unmarkOpenChat() {
    if (openId && engine.state.newlyMarked.delete(openId)) void unmarkUnseen(engine, openId);
  }

  function onChatOpened() {
    if (openId !== engine.input.activeId) unmarkOpenChat();
    openId = engine.input.activeId;
    handle.run.checkWaiting?.();
    // What failed on an earlier visit must not count as a failure of this one.
    dropFailedReads(handle.run);
    if (!handle.run.live) return handle.showStoredEarly();
    const chatId = engine.input.activeId;
    // First, because the loaded messages may be dropped below.
    if (chatId) markShown(engine, chatId);
    // Passes don't read older pages again, so others may have edited or deleted messages there.
    const hasOlderPages = chatId && engine.state.historyPages.get(chatId)?.msgs.length;
    if (chatId && (chatId !== lastOpened || hasOlderPages)) {
      // The first chat that is opened in a run was loaded a moment ago, so it needs no reload.
      if (lastOpened && offline) checkReopened(engine, chatId);
      else if (lastOpened) unloadReopened(engine, chatId, chatId === lastOpened);
      lastOpened = chatId;
      void readOpened(engine, handle.run, chatId);
    }
    if (chatId) void showStoredHistory(engine, chatId);
    // After a chat was closed there is nothing to read.
    if (chatId) handle.kickPass(chatId);
  }

  const handle = startRun(engine, {
    onLive() {
      // A subscriber may have stopped the engine when it was notified just before this.
      if (handle.run.signal.aborted) return;
      startPeriodicJobs(engine, handle.run.signal);
      onChatOpened();
      onChange();
    },
    onOffline(isOffline) {
      offline = isOffline;
      if (offline) forgetPresence(engine);
      onChange();
    },
  });

  return {
    ...handle,
    onChatOpened,
    pause() {
      // The system may end the app before the user is back.
      unmarkOpenChat();
      handle.pause();
    },
    get offline() {
      return offline;
    },
  };
}
