/**
 * The app behind its screens: one session, one account, one engine and the place where the user is,
 * joined here. Nothing in it draws; a change of language makes a new one.
 */
import { createContext, useContext, useSyncExternalStore } from 'react';
import { quietReturn } from '#/app/panes/quietReturn';
import { whenPainted } from '#/app/start/firstPaint';
import type { Off } from '#/base/listeners';
import { afterChanges, createStore, type Store, whileKey } from '#/base/store';
import { forgetSeenMarks } from '#/chat/list/seenMarks';
import type { E2eeNotices } from '#/crypto/types';
import { createLiveChats, type LiveChatsEngine } from '#/engine/createLiveChats';
import type { LiveChats } from '#/engine/liveChats.types';
import { setScheduleSender } from '#/engine/schedule/scheduleReminders';
import { isAppLocked } from '#/lock/appLock';
import { drafts } from '#/model/chats/drafts';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow } from '#/model/records';
import { chatApi, onPushTap } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import type { Account } from './accountObjects';
import { goBack } from './backOrder';
import { accountOfDevice, sessionOfDevice } from './deviceSession';
import { startAccountDuties, startShellDuties } from './duties';
import { engineInput } from './engineInput';
import { createNavigation, type Navigation } from './navigation';
import type { Session } from './session';
import { createTaps, type Taps } from './taps';

export interface ShellParts {
  chats: Store<ChatRow[]>;
  /** What open chats tell about failed encryption. */
  notices: Store<E2eeNotices>;
  account: Account;
  session: Session;
  navigation: Navigation;
  taps: Taps;
  engine: LiveChatsEngine;
}

export interface Shell extends ShellParts {
  startDemo(): void;
  /** Deletes the history that this device keeps; rejects when some of it is still there. */
  wipeHistory(): Promise<void>;
  /** Runs everything until the shell goes. */
  start(): Off;
}

const ShellContext = createContext<Shell | null>(null);
export const ShellProvider = ShellContext.Provider;
export const useShell = (): Shell => useContext(ShellContext)!;

/** The engine's flags and operations; draws the caller again when a flag changes. */
export function useLiveChats(): LiveChats {
  const { engine } = useShell();
  return useSyncExternalStore(engine.subscribe, engine.snapshot, engine.snapshot);
}

export function createShell(): Shell {
  const chats = createStore<ChatRow[]>([]);
  const notices = createStore<E2eeNotices>(new Map());
  const account = accountOfDevice();
  const navigation = createNavigation({
    chats,
    operations: () => engine.snapshot(),
    isSignedIn: () => session.state.get().userId !== undefined,
    isLocked: isAppLocked,
  });
  const session = sessionOfDevice({
    onEnd() {
      navigation.close();
      chats.set([]);
    },
    onReset: () => forgetAccount(shell),
  });
  const input = engineInput({ chats, notices, account, session, navigation });
  const engine = createLiveChats(input());
  const taps = createTaps({
    chats,
    isLive: () => engine.snapshot().live,
    open: navigation.open,
    onPushTap,
  });
  const shell: ShellParts = { chats, notices, account, navigation, session, engine, taps };

  return {
    ...shell,
    startDemo() {
      chats.set([...initialChats]);
      session.startDemo();
    },
    wipeHistory: () => account.wipe(() => clearRows(shell)),
    start: () => startShell(shell, () => engine.update(input())),
  };
}

/** What one account, or the demo, leaves in memory must not meet the next one. */
function forgetAccount({ chats, notices, navigation, taps }: ShellParts) {
  navigation.reset();
  chats.set([]);
  notices.set(new Map());
  taps.forget();
  drafts.clear();
  forgetSeenMarks();
}

async function clearRows({ chats, engine }: ShellParts) {
  const { forgetRemoved, clearLocal } = engine.snapshot();
  await chatApi.clearMediaCache();
  for (const { id, removed, deviceOnly } of chats.get()) {
    if (removed) await forgetRemoved(id);
    else if (deviceOnly) await clearLocal(id);
  }
}

function startShell(shell: ShellParts, updateEngine: () => void): Off {
  const { chats, account, navigation, session, engine, taps } = shell;
  const { state } = session;
  const operations = engine.snapshot();
  let isOn = true;
  // A change of the last moment must not start the engine of a shell that has gone.
  const update = afterChanges(() => {
    if (isOn) updateEngine();
  });
  setScheduleSender(operations.sendDueScheduled);
  const offs = [
    state.subscribe(() => account.enter(state.get().userId)),
    ...[state, account.objects, navigation.state].map((held) => held.subscribe(update)),
    whenPainted(shell, appLife.splash.hide),
    ...[chats, engine].map((held) => held.subscribe(taps.follow)),
    appLife.onBack(() => goBack(navigation, state.get().phase === 'ready')),
    startShellDuties(operations),
    quietReturn(() => {
      const { tab, openId } = navigation.state.get();
      return state.get().phase === 'ready' && tab === 'chats' && !openId;
    }),
    whileKey(
      state,
      ({ phase, userId }) => (phase === 'ready' ? userId : undefined),
      (userId) => startAccountDuties(userId),
    ),
    taps.start(),
    session.start(),
  ];
  return () => {
    isOn = false;
    for (const off of offs) off();
    setScheduleSender();
    engine.stop();
    account.enter();
  };
}
