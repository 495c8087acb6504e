/** The calls of one account: the current one, what runs for it, and the call log. */
import type { Account } from '#/app/account/account';
import { onForeground } from '#/app/account/liveness';
import { accountState } from '#/app/account/useAccount';
import { type Off, offAll } from '#/base/listeners';
import { createStore, whileKey } from '#/base/store';
import { callKey, createCurrentCall } from '#/calls/current/currentCall';
import { forgetHangUps } from '#/calls/current/hangUps';
import { createCallLog } from '#/calls/log/callLog';
import { createCallLogCache } from '#/calls/log/callLogCache';
import type { RunningCall } from '#/calls/running/runningCall';
import type { CallRequest, StartCall } from '#/calls/types';
import { t } from '#/i18n/t';
import { isAppLocked, whenUnlocked } from '#/lock/appLock';
import { auth, callsApi } from '#/net/clients';
import { markOpenCall, openCallMark, setInCall } from '#/net/servers/serverMarks';
import { appLife } from '#/platform/appLife';
import { Alert } from '#/ui/overlays/dialogs';

type Loaded = typeof import('#/calls/loadedCall');

/** The running call with its components. Undefined while they load, and without a call. */
export type ShownCall = Pick<Loaded, 'CallBar' | 'CallScreen'> & { call: RunningCall };

function enterCall(account: Account): Off {
  const set = (isOn: boolean) => {
    setInCall(isOn);
    account.inCall.set(isOn);
  };
  set(true);
  account.navigation.closeProfiles();
  account.navigation.zoom();
  return () => set(false);
}

/** Lets the next start rejoin the call. One that only rings, or goes on elsewhere, is not marked. */
const markWhileIn = (account: Account, { view }: RunningCall): Off =>
  whileKey(
    view,
    ({ session, phase }) => (session.mine && phase !== 'ended' ? session.callId : undefined),
    (callId) => {
      markOpenCall(callId);
      return () => {
        // When only the shell goes away, the mark stays so that the next one can rejoin the call.
        if (!account.signal.aborted || !account.isSignedIn()) markOpenCall(undefined);
      };
    },
  );

function createCalls(account: Account) {
  const { userId, chats, events, signal } = account;
  const shown = createStore<ShownCall | undefined>(undefined);
  const current = createCurrentCall({
    ...{ api: callsApi, userId, chats, signal },
    isStreaming: () => account.streaming.current,
    openCallId: openCallMark(),
    isLocked: isAppLocked,
  });

  async function load(call: CallRequest, isCurrent: () => boolean): Promise<void> {
    const { startRunningCall, CallBar, CallScreen } = await import('#/calls/loadedCall');
    if (!isCurrent()) return;
    const devUser = account.session.state.get().profile.username ?? '';
    const running = startRunningCall({ call, api: callsApi, devUser, meId: userId, host: current });
    shown.set({ call: running, CallBar, CallScreen });
  }

  function run(): Off {
    const { request } = current.state.get()!;
    let isCurrent = true;
    load(request, () => isCurrent).catch(() => {
      if (!isCurrent) return;
      current.close();
      Alert.alert(t('mob.app.noticeTitle'), t('shared.call.connectFailed'));
    });
    return offAll(enterCall(account), () => {
      isCurrent = false;
      const call = shown.get()?.call;
      // After a change of language the next shell resumes an answered call, but not a ringing one.
      if (account.isSignedIn() && call?.view.get().phase === 'calling') void call.leave();
      call?.stop();
      shown.set(undefined);
    });
  }

  /** Otherwise the other side would talk to nobody until the server's time-out. */
  async function leaveCall(): Promise<void> {
    const leaving = shown.get()?.call.leave();
    current.close();
    await leaving;
  }

  account.onEnd(
    whileKey(current.state, (call) => call && callKey(call.request), run),
    whileKey(
      shown,
      (value) => value?.call,
      (call) => markWhileIn(account, call),
    ),
    current.start(),
    events.signal.subscribe(() => {
      current.kick();
      shown.get()?.call.refresh();
    }),
    onForeground(current.kick),
    account.session.beforeSignOut(leaveCall),
    () => account.isSignedIn() || forgetHangUps(),
  );

  // Only now may the call go on that the app was in when it stopped.
  if (isAppLocked()) void whenUnlocked().then(current.kick);

  /** A second call would end the current one, so the current call is shown instead. */
  const startCall: StartCall = (chatId, mode, video) => {
    if (shown.get()?.call.view.get().isUnderWay) current.restore();
    else void current.startCall(chatId, mode, video);
  };
  return { current, shown, startCall };
}

export const accountCalls = accountState(createCalls);

/** Undefined in the demo. */
export const accountCallLog = accountState(({ userId, local, events, onEnd }) => {
  if (!userId || !local) return undefined;
  const cache = createCallLogCache(local);
  const isVisible = () => appLife.state() === 'active';
  const log = createCallLog({ api: callsApi, userId, cache, isVisible });
  onEnd(
    auth.onSessionEnd(cache.discard),
    events.streamReady.subscribe(log.reader.streamReady),
    events.streamClosed.subscribe(log.reader.streamClosed),
    events.callHistory.subscribe(log.reader.invalidate),
    events.signal.subscribe(log.reader.legacySignal),
  );
  return log;
});
