/**
 * Opens the sealed copies of one pulled batch. Control messages and failures are collected, because
 * they may only be acted on after the batch has been stored.
 */
import type { ChatId, MessageId } from '#/base/ids';
import type { E2EEError } from '#/crypto/E2EEError';
import type { ControlMessage, E2EE } from '#/crypto/types';
import { needsRenewal, reportable } from '#/crypto/unopenedReports';
import type { Opener } from '#/engine/device/pullHistory';
import { setDevicePreview } from '#/engine/engineState';
import type { Engine } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { markUnopened } from '#/store/unopenedMessages';
import { openSealedCopies } from './sealedCopies';

export interface BatchOpener extends Opener {
  /** Queues a report for the sender of each message that did not open. */
  queueReports(): void;
  /** Marks the own messages that other members have reported as unopened. */
  applyControls(store: LocalStore): Promise<void>;
}

async function applyControl(
  { state, input }: Engine,
  store: LocalStore,
  chatId: ChatId,
  [row, control]: [KeptMessage, ControlMessage],
) {
  state.handledControlIds.add(row.id);
  if (control.t !== 'unopened' || !input.meId) return;
  const marked = await markUnopened(store, chatId, input.meId, row.senderId, control.ids);
  if (marked.length === 0) return;
  const preview = state.devicePreviews.get(chatId);
  setDevicePreview(state, chatId, marked.find(({ id }) => id === preview?.id) ?? preview);
}

export function createBatchOpener(engine: Engine, enc: E2EE, chatId: ChatId): BatchOpener {
  const controls: [KeptMessage, ControlMessage][] = [];
  const failures: [id: MessageId, error: E2EEError][] = [];
  const onError = (error: E2EEError, row: KeptMessage) => {
    engine.input.onE2EEError?.(error, chatId);
    failures.push([row.id, error]);
  };
  let isOpen = false;
  return {
    async begin() {
      await enc.begin();
      isOpen = true;
    },
    commit(write) {
      isOpen = false;
      return enc.flush(write);
    },
    async abort() {
      // After a failed commit, the open batch belongs to somebody else.
      if (isOpen) await enc.discard();
    },
    open(rows) {
      for (const row of rows) if (row.control) engine.state.handledControlIds.add(row.id);
      return openSealedCopies(enc, rows, onError, (row, control) => controls.push([row, control]));
    },
    queueReports() {
      const meId = engine.input.meId!;
      for (const [id, error] of failures) {
        const isDue = reportable(error, meId) || needsRenewal(error, meId);
        if (isDue) engine.unopened.note(chatId, id, error.device!);
      }
    },
    async applyControls(store) {
      for (const control of controls) await applyControl(engine, store, chatId, control);
    },
  };
}
