/**
 * The state behind the receive sheet: asks for history, waits for the old device and restores what
 * it sent. A request that isn't received completely is ended on the server when it is given up.
 */
import { newBackupCode } from '#/backup/file/backupCode';
import {
  type RestoreProgress,
  type RestoreResult,
  removedSoFar,
} from '#/backup/file/restoreBackup';
import { allChatIds, type BackupAccess } from '#/backup/types';
import { ApiError } from '#/base/errors';
import { createStore, type Store } from '#/base/store';
import { NO_WAIT, type Wait } from '#/base/wait';
import type { GoneLists } from '#/engine/device/goneHere';
import { t } from '#/i18n/t';
import type { HistorySession, HistoryTransfer } from '#/net/types';
import { historyCanRetry, historyErrorText } from './HistoryError';
import { endRequest, newHistoryRequestId } from './historyCalls';
import { pollHistoryStatus } from './pollHistoryStatus';
import { receiveHistory } from './receiveHistory';

export type RequestState =
  | { step: 'form'; error?: string }
  | { step: 'asking' }
  /** `parts` is known once the old device has started to upload. */
  | { step: 'waiting'; code: string; parts?: number }
  | { step: 'interrupted'; retry(): void }
  | { step: 'receiving'; progress: RestoreProgress }
  | { step: 'done'; result: RestoreResult };

export interface HistoryRequest {
  state: Store<RequestState>;
  ask(): Promise<void>;
  /** Cancels whatever is under way. */
  close(): void;
}

interface OpenRequest {
  id: string;
  code: string;
  wait: Wait;
  mayReturn?: GoneLists;
}

const hasStatus = (error: unknown, status: number) =>
  error instanceof ApiError && error.status === status;

export function createHistoryRequest(calls: HistorySession, access: BackupAccess): HistoryRequest {
  const state = createStore<RequestState>({ step: 'form' });
  let job = new AbortController();
  /** Kept after an ask whose answer may have been lost, so that a repeat finds the same request. */
  let pendingAsk: { code: string; requestId: string } | undefined;
  let idToEnd: string | undefined;

  async function endOpenRequest() {
    const id = idToEnd;
    idToEnd = undefined;
    if (id) await endRequest(calls, id);
  }

  function showExpired() {
    idToEnd = undefined;
    state.set({ step: 'form', error: t('shared.historySend.expired') });
  }

  function showFailure(error: unknown, request: OpenRequest) {
    if (hasStatus(error, 401)) showExpired();
    else if (historyCanRetry(error)) state.set({ step: 'interrupted', retry: () => wait(request) });
    else state.set({ step: 'form', error: historyErrorText(error) });
  }

  async function ask() {
    if (state.get().step !== 'form') return;
    job = new AbortController();
    const { signal } = job;
    state.set({ step: 'asking' });
    pendingAsk ??= { code: newBackupCode(), requestId: newHistoryRequestId() };
    const { code, requestId } = pendingAsk;
    try {
      await endOpenRequest();
      if (signal.aborted) return;
      // Not cancelled by closing: the answer is needed to end the request.
      idToEnd = (await calls.historyAsk(undefined, requestId)).id;
      pendingAsk = undefined;
      if (signal.aborted) await endOpenRequest();
      else wait({ id: idToEnd, code, wait: NO_WAIT });
    } catch (error) {
      if (!historyCanRetry(error) && !hasStatus(error, 408)) pendingAsk = undefined;
      state.set({ step: 'form', error: historyErrorText(error) });
    }
  }

  function wait(request: OpenRequest) {
    const { id, code } = request;
    state.set({ step: 'waiting', code });
    void pollHistoryStatus({
      api: calls,
      id,
      state: request,
      signal: job.signal,
      onError: (error) => showFailure(error, request),
      async onTransfer(transfer) {
        if (!transfer || transfer.state === 'cancelled' || transfer.state === 'done') {
          showExpired();
          return false;
        }
        if (transfer.state === 'ready') {
          await receive(request, transfer);
          return false;
        }
        if (transfer.state === 'uploading')
          state.set({ step: 'waiting', code, parts: transfer.parts });
        return true;
      },
    });
  }

  async function receive(request: OpenRequest, transfer: HistoryTransfer) {
    const onProgress = (progress: RestoreProgress) => state.set({ step: 'receiving', progress });
    onProgress({ restored: 0, attachments: 0 });
    try {
      request.mayReturn ??= await removedSoFar(access.store, access.context);
      const result = await receiveHistory(calls, access.store, {
        transfer,
        userId: access.userId,
        code: request.code,
        context: access.context,
        mayReturn: request.mayReturn,
        onProgress,
        onRestored() {
          idToEnd = undefined;
        },
        signal: job.signal,
      });
      access.reload(result.chatIds);
      state.set({ step: 'done', result });
    } catch (error) {
      // What was stored before the failure stays, and a retry would count it as already there.
      access.reload(allChatIds(access));
      showFailure(error, request);
    }
  }

  return {
    state,
    ask,
    close() {
      job.abort();
      void endOpenRequest();
    },
  };
}
