/** Builds the `Engine` record that all parts share, as a view of the values that change over time. */
import { UnopenedReports } from '#/crypto/unopenedReports';
import { makeSendOwner, type WorkKeeper } from './accountWork';
import { storedUpTo } from './device/pulledChat';
import type { EngineInput } from './liveChats.types';
import { createParts } from './operations';
import { withMessage, withRow } from './rows';
import { showStored } from './showStored';
import type { RunControl } from './sync/runControl';
import type { Engine, EngineParts, EngineState, StoreQueues } from './types';

/** Only `createLiveChats` replaces these. */
export interface CurrentValues {
  input: EngineInput;
  state: EngineState;
  queues: StoreQueues;
  /**
   * Undefined while no sync run exists; the engine's getters and calls then fall back to a default
   * or do nothing.
   */
  control?: RunControl;
}

export function createEngine(current: CurrentValues, captureWork: WorkKeeper['capture']): Engine {
  const engine: Engine = {
    // These are getters because `current` gets new values during the engine's life. A part should
    // read them through `engine` each time, since a copy kept across an update may belong to an
    // earlier account or run.
    get input() {
      return current.input;
    },
    get state() {
      return current.state;
    },
    get queues() {
      return current.queues;
    },
    // `parts` is assigned below, as `createParts` needs the finished engine. Code that reads
    // `engine.parts` while `createParts` is still running would throw.
    get parts() {
      return parts;
    },
    get pins() {
      return current.control?.run.pins;
    },
    get live() {
      return current.control?.run.live ?? false;
    },
    get isSyncFailing() {
      return (current.control?.run.failures ?? 0) > 0;
    },
    unopened: new UnopenedReports(),
    sendOwner: () => makeSendOwner(engine),
    captureAccountWork: captureWork,
    storedSeq(chatId) {
      const { fetchedSeq, clearedThrough } = current.state;
      // With 120 fetched, 80 cleared and a new pull stored up to 40, the result is 120. Without a
      // run or a pull, the first two decide, and an unknown chat gives 0.
      const pulled = current.control?.run.pulled.get(chatId);
      // The highest counts, because a history that is pulled again is still stored.
      return Math.max(
        fetchedSeq.get(chatId) ?? 0,
        clearedThrough.get(chatId) ?? 0,
        pulled ? storedUpTo(pulled) : 0,
      );
    },
    eraseSaved: async (chatId) => current.control?.run.savedList.erase(chatId),
    rewriteSaved: async () => current.control?.run.savedList.rewrite(),
    kickPass: (chatId) => current.control?.kickPass(chatId),
    reloadChat(chatId) {
      // Both marks are set before the pass is requested, so that the pass finds them.
      current.state.outdated.historyChanged(chatId);
      current.state.outdated.rowsChanged();
      engine.kickPass(chatId);
    },
    showChange(key, chatId, change) {
      // The change is recorded as unanswered as well as applied to the row. The caller gets the
      // record back and calls `answered` on it when the server has replied.
      const shown = current.state.unanswered.add(key, chatId, change);
      engine.changeChat(chatId, change);
      return shown;
    },
    changeChat(chatId, change) {
      current.input.setChats((rows) => withRow(rows, chatId, change));
    },
    changeMessage(chatId, messageId, change) {
      engine.changeChat(chatId, (row) => withMessage(row, messageId, change));
    },
    showStored: (chatId, message) => showStored(engine, chatId, message),
    notice: (text) => current.input.onNotice?.(text),
  };
  const parts: EngineParts = createParts(engine);
  return engine;
}
