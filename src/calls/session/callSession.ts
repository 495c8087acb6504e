/**
 * What one call asks of the server: placing it, following its record, and accepting, declining,
 * inviting and ending. A request that fails for good ends the call with its text.
 */
import { type ApiError, isTransient } from '#/base/errors';
import type { UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import { backoff, sleep } from '#/base/retry';
import { whileKey } from '#/base/store';
import { repeatHangUps, sendHangUp } from '#/calls/current/hangUps';
import { isVideoCall, ownState } from '#/calls/rules/callKinds';
import type { CallRequest } from '#/calls/types';
import { t } from '#/i18n/t';
import type { CallRecord } from '#/net/records';
import type { CallsApi } from '#/net/types';
import { acceptRefusedText, isCallOver, isLiveStatus, startError } from './endTexts';
import { startRecordPoll } from './recordPoll';
import { createSessionState } from './sessionState';

const ACCEPT_RETRIES = 2;
const ACCEPT_PAUSE_MS = 3000;

export interface SessionOptions {
  call: CallRequest;
  api: CallsApi;
  devUser: string;
  meId?: UserId;
}

export function createCallSession({ call, api, devUser, meId }: SessionOptions) {
  const { state, update, adopt } = createSessionState(call, meId);
  let isEndRequested = false;
  let placing: Promise<void> | undefined;
  let poll: ReturnType<typeof startRecordPoll> | undefined;

  const hangUp = (callId: string) => sendHangUp(callId, () => api.end(devUser, callId));

  async function place(): Promise<void> {
    const { calleeIds, chatId, conversationId } = call;
    const callees = calleeIds?.length ? calleeIds : [chatId];
    const mode = isVideoCall(call) ? 'video' : 'voice';
    try {
      // The server refuses a new call while it believes that the user is still in the last one.
      await repeatHangUps();
      if (isEndRequested) return;
      const record = await api.start(devUser, callees, mode, { p2p: true, conversationId });
      if (isEndRequested) adopt(await hangUp(record.id));
      else adopt(record, { mode: 'server', callId: record.id });
    } catch (error) {
      // The user has hung up already, and the server stops the ringing by its own time-out.
      if (isEndRequested) return;
      // Without a sign-in no request leaves the device, so the demo plays the call by itself.
      update(conversationId || api.signedIn() ? { failure: startError(error) } : { mode: 'demo' });
    }
  }

  /** Resolves to whether the server took the action. A failure ends the call with its text. */
  async function act(
    request: (callId: string) => Promise<CallRecord>,
    refusalText = async (_error: ApiError, _callId: string) => t('shared.call.alreadyEnded'),
  ): Promise<boolean> {
    const { mode, callId } = state.get();
    if (mode !== 'server' || !callId) return false;
    try {
      adopt(await request(callId));
      return true;
    } catch (error) {
      const text = isCallOver(error)
        ? await refusalText(error, callId)
        : t('shared.call.serverUnreachable');
      update({ failure: { text } });
      return false;
    }
  }

  async function refusedAcceptText({ code }: ApiError, callId: string): Promise<string> {
    // The record only refines the text, so a failed read gives the general one.
    const record =
      code === 'busy' ? undefined : await api.get(devUser, callId).catch(() => undefined);
    return acceptRefusedText(record?.group === true && record.status === 'accepted', code);
  }

  /** Repeats an accept that got no answer. A server that took it refuses the repetition. */
  async function acceptUntilAnswered(callId: string): Promise<CallRecord> {
    for (let retries = 0; ; retries++) {
      try {
        return await api.accept(devUser, callId, { p2p: true });
      } catch (error) {
        if (retries > 0 && isCallOver(error)) {
          const record = await api.get(devUser, callId);
          if (record.status === 'accepted' && ownState(record, meId) === 'accepted') {
            // Another device of the user may have taken the call meanwhile.
            update({ isResumed: true });
            return record;
          }
        }
        if (retries === ACCEPT_RETRIES || !isTransient(error)) throw error;
        await sleep(backoff(retries, ACCEPT_PAUSE_MS));
        if (isEndRequested) throw error;
      }
    }
  }

  async function accept(): Promise<boolean> {
    if (state.get().isAccepting) return false;
    update({ isAccepting: true });
    const isTaken = await act(async (callId) => {
      const record = await acceptUntilAnswered(callId);
      // Both at once: the media must not start before the record has named its transport.
      adopt(record, { mine: true });
      return record;
    }, refusedAcceptText);
    update({ isAccepting: false });
    return isTaken;
  }

  function watchRecord(): Off {
    const { callId = '', status } = state.get();
    const started = startRecordPoll({
      isAccepted: status === 'accepted',
      read: (signal) => api.get(devUser, callId, signal),
      onRecord: adopt,
      onGiveUp: (text) => update({ failure: { text } }),
    });
    poll = started;
    return started.stop;
  }

  return {
    state,
    /** A start that is in flight outlives the returned stop, so that an early hang-up still arrives. */
    start(): Off {
      if (state.get().mode === 'pending') placing = place();
      return whileKey(
        state,
        ({ mode, status, failure }) =>
          mode === 'server' && isLiveStatus(status) && !failure ? status : undefined,
        watchRecord,
      );
    },
    accept,
    decline: () =>
      act((callId) => sendHangUp(callId, () => api.decline(devUser, callId), { isRefusal: true })),
    /** Resolves once the server has been told, which may have to wait for the start's answer. */
    async end(): Promise<void> {
      isEndRequested = true;
      await Promise.all([placing, act(hangUp)]);
    },
    endFailed: () =>
      act((callId) => sendHangUp(callId, () => api.end(devUser, callId, false, true))),
    async invite(userId: UserId): Promise<CallRecord> {
      const { mode, callId } = state.get();
      if (mode !== 'server' || !callId) throw new Error('no call');
      const record = await api.invite(devUser, callId, userId);
      adopt(record);
      return record;
    },
    refresh: () => poll?.wake(),
    adopt: (record: CallRecord) => adopt(record),
  };
}

export type CallSession = ReturnType<typeof createCallSession>;
