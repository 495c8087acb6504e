/** Voice and video calls: the calls tab, the call screen and its bar, and the new-message sound. */
import { useCallback, useEffect, useMemo } from 'react';
import type { Account } from '#/app/account/account';
import { contactChats } from '#/app/account/listedChats';
import { useAccount, useLiveChats, useSyncState } from '#/app/account/useAccount';
import { accountCallLog, accountCalls, type ShownCall } from '#/app/calls/accountCalls';
import type { Feature } from '#/app/feature';
import type { ChatId } from '#/base/ids';
import { createStore, useStore, useStorePart } from '#/base/store';
import { type CurrentCall, callKey } from '#/calls/current/currentCall';
import { createMessageSound } from '#/calls/current/messageSound';
import { ensureRingChannel } from '#/calls/current/ringChannel';
import type { ShownCallLog } from '#/calls/log/callLog';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { setRingChannel } from '#/net/clients';
import { peopleOf } from '#/people/picker/pickablePeople';
import { appLife } from '#/platform/appLife';
import { playMessageSound } from '#/platform/calls/messageSound';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { useStoreInPane } from '#/ui/frame/useStoreInPane';
import { Alert } from '#/ui/overlays/dialogs';

/**
 * Connects the account's calls to the interface: a pane for the call log, and an overlay and a bar
 * for the running call. Overlay and bar both get the call from `useShownCall`, which joins two
 * stores of `accountCalls` and yields nothing until both are filled. Whether the call is minimised
 * is state in `current`, changed from the screen, the bar, the back button and a tapped chat.
 * `startAccount` creates the calls and the log before it subscribes to events.
 */
const CallsScreen = lazyScreen(async () => (await import('#/calls/tab/CallsScreen')).CallsScreen);

/**
 * Hooks can't be skipped, so this store, which stays undefined, stands in when the account has no
 * log.
 */
const noLog = createStore<ShownCallLog | undefined>(undefined);

function CallsPane() {
  const { chats, navigation, inCall, signal } = useAccount();
  const log = accountCallLog.use();
  const shown = useStore<ShownCallLog | undefined>(log?.shown ?? noLog);
  const isInCall = useStore(inCall);
  // The log is watched only while the pane is mounted and no call is on. When a call starts, the
  // clean-up of `watch` runs; when it ends, the effect watches again.
  useEffect(() => (isInCall ? undefined : log?.watch()), [log, isInCall]);
  const rows = useStoreInPane(chats);
  // Serves as both `onForget` and `onClear`, which is why `callId` is optional.
  const change = useCallback(
    (callId?: string) =>
      log?.changeCallLog(callId).catch(() => {
        // After the account has ended, the failure no longer concerns whoever is looking at the
        // screen.
        if (signal.aborted) return;
        Alert.alert(t('mob.app.noticeTitle'), t('shared.callLog.changeFailed'));
      }),
    [log, signal],
  );
  return (
    <CallsScreen
      chats={useMemo(() => contactChats(rows), [rows])}
      log={shown?.rows}
      savedAt={shown?.savedAt}
      failed={shown?.failed}
      onRetry={log?.reader.reload}
      sync={useSyncState()}
      onReconnect={useLiveChats().resume}
      onCall={accountCalls.use().startCall}
      onOpen={navigation.open}
      onForget={log && change}
      onClear={log && change}
    />
  );
}

function useShownCall(): (ShownCall & CurrentCall) | undefined {
  const { current, shown } = accountCalls.use();
  const call = useStore(current.state);
  const running = useStore(shown);
  // Both stores must hold a value. Where they share a key, the one from `running` wins, because it
  // is spread last.
  return call && running && { ...call, ...running };
}

function CallOverlay() {
  const shown = useShownCall();
  // The key is derived from the request, so a different key mounts a fresh layer and no state of
  // the previous call carries over.
  return shown ? <CallLayer key={callKey(shown.request)} {...shown} /> : null;
}

/**
 * `CallScreen` arrives with the shown call and isn't imported here. The layer stays mounted while
 * the call is minimised; only the `minimized` prop changes.
 */
function CallLayer({ CallScreen, call, chat, isMinimized }: ShownCall & CurrentCall) {
  const { chats, session } = useAccount();
  const { current } = accountCalls.use();
  const rows = useStore(chats);
  return (
    <CallScreen
      call={call}
      chat={chat}
      me={useStorePart(session.state, ({ profile }) => profile)}
      people={useMemo(() => peopleOf(rows), [rows])}
      minimized={isMinimized}
      onMinimize={current.minimize}
      onClose={current.close}
      onRedial={current.redial}
    />
  );
}

function useBar() {
  const shown = useShownCall();
  const { restore } = accountCalls.use().current;
  // Covers two cases: no call at all, and a call that fills the screen. Neither has a bar.
  if (!shown?.isMinimized) return undefined;
  const { CallBar, call, chat } = shown;
  return (top: number) => <CallBar call={call} name={chat.name} top={top} onPress={restore} />;
}

export function useChatCalls({ id }: ChatRow): Pick<ChatScreenProps, 'inCall' | 'onCall'> {
  const { startCall } = accountCalls.use();
  const inCall = useStore(useAccount().inCall);
  // `startCall` takes the chat id first; it is bound here so that the screen passes only the mode
  // and the video choice.
  return { inCall, onCall: (mode, video) => startCall(id, mode, video) };
}

/** Uncovers the app below. A call that waits for an answer or has ended keeps the screen. */
function minimizeRunning(account: Account): void {
  const { current, shown } = accountCalls.of(account);
  // Does nothing when no call is shown or the call isn't under way.
  if (shown.get()?.call.view.get().isUnderWay) current.minimize();
}

/** The back button minimises a call. It never answers, ends or closes one. */
function back(account: Account): boolean {
  const { current } = accountCalls.of(account);
  // Only `false`, a call that fills the screen, is handled here. With no call the value is
  // undefined and with a minimised one it is true; both return false and leave the button to
  // others.
  if (current.state.get()?.isMinimized !== false) return false;
  minimizeRunning(account);
  // Returned even if `minimizeRunning` left the call as it was. While a call still waits for an
  // answer, the press is used up and the screen stays.
  return true;
}

function startAccount(account: Account): void {
  const { userId, inCall, navigation, events } = account;
  // Both must follow the account's events from its start.
  accountCalls.of(account);
  accountCallLog.of(account);
  if (!userId) return;
  // The chat would stay hidden behind the call, and already count as read.
  account.onEnd(events.chatTapped.subscribe(() => minimizeRunning(account)));
  // The sound plays only while the app is active, no call is on and the message's chat isn't the
  // open one. The stores are read for each message, so the answer is current.
  const isAudible = (chatId: ChatId) =>
    appLife.state() === 'active' && !inCall.get() && navigation.state.get().openId !== chatId;
  account.onEnd(
    events.incoming.subscribe(createMessageSound({ userId, isAudible, play: playMessageSound })),
  );
}

export const calls: Feature = {
  startShell() {
    // The function itself is handed over, not its result, so nothing is set up by this line alone.
    setRingChannel(ensureRingChannel);
    return undefined;
  },
  startAccount,
  tab: {
    id: 'calls',
    Pane: CallsPane,
    emptyPane: { icon: 'phone', title: 'mob.split.callsTitle', body: 'mob.split.callsBody' },
  },
  Overlay: CallOverlay,
  useBar,
  useProfileInputs: () => ({ onCall: accountCalls.use().startCall }),
  back,
};
