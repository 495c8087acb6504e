/**
 * Everything that exists for one signed-in account, or for the demo. It is made when the account
 * starts and dropped as a whole when it ends, so a late answer can only reach the old account.
 */

import type { Feature } from '#/app/feature';
import type { Session } from '#/app/shell/session';
import type { UserId } from '#/base/ids';
import { type Off, offAll } from '#/base/listeners';
import { afterChanges, createStore, type Store } from '#/base/store';
import { apiDirectory } from '#/crypto/directory';
import { E2EE } from '#/crypto/E2EE';
import type { E2eeNotices, E2EE as KeyManager } from '#/crypto/types';
import { createLiveChats, type LiveChatsEngine } from '#/engine/createLiveChats';
import { isAppLocked } from '#/lock/appLock';
import { initialChats } from '#/model/demo/demoChats';
import { withDemoLabels } from '#/model/demo/demoLabels';
import type { ChatRow } from '#/model/records';
import { chatApi, deviceId } from '#/net/clients';
import { resumeMessengerReaders } from '#/net/http/readPolicy';
import { loadEraseOptions } from '#/store/eraseOptions';
import { openLocalStore } from '#/store/openLocalStore';
import type { LocalStore } from '#/store/types';
import { createAccountKeys } from './accountKeys';
import { engineInput } from './engineInput';
import { eraseStored } from './eraseStored';
import { type AccountEvents, createAccountEvents } from './events';
import { followAppState, onConnected, onStreamReopened } from './liveness';
import { createNavigation, type Navigation } from './navigation';

export interface Account {
  /** Both are missing in the demo. */
  userId?: UserId;
  local?: LocalStore;
  /** Undefined until the device id has been read, and for a moment after a wipe. */
  e2ee: Store<KeyManager | undefined>;
  chats: Store<ChatRow[]>;
  /** Encryption failures by chat, shown in the open conversation. */
  notices: Store<E2eeNotices>;
  /** A call is on screen or minimized. */
  inCall: Store<boolean>;
  /** True while the event stream is connected. */
  streaming: { current: boolean };
  navigation: Navigation;
  engine: LiveChatsEngine;
  events: AccountEvents;
  session: Session;
  features: readonly Feature[];
  /** Aborted when the account ends. */
  signal: AbortSignal;
  /** Still true after an end that only a change of language caused: the next shell carries on. */
  isSignedIn(): boolean;
  /** Runs the functions when the account ends, or at once if it has ended. */
  onEnd(...offs: Off[]): void;
  /** Deletes the history that this device keeps. Rejects when some of it is still there. */
  wipeHistory(): Promise<void>;
}

export type AccountOptions = Pick<Account, 'userId' | 'session' | 'features' | 'signal'>;

export function startAccount(options: AccountOptions): Account {
  const { userId, signal } = options;
  const local = userId === undefined ? undefined : openLocalStore(userId);
  const keys = createAccountKeys({
    signal,
    deviceId,
    make: (device) => makeKeyManager(userId!, device, local!),
  });
  const chats = createStore<ChatRow[]>(userId ? [] : initialChats.map(withDemoLabels));
  const parts = {
    ...options,
    local,
    e2ee: keys.e2ee,
    chats,
    notices: createStore<E2eeNotices>(new Map()),
    inCall: createStore(false),
    streaming: { current: false },
    events: createAccountEvents(),
    navigation: createNavigation({
      chats,
      operations: () => engine.snapshot(),
      isSignedIn: () => userId !== undefined && !signal.aborted,
      isLocked: isAppLocked,
    }),
  };
  const input = engineInput(parts);
  const engine = createLiveChats(input());

  const cleanUps: Off[] = [];
  signal.addEventListener('abort', () => offAll(...cleanUps)());

  const account: Account = {
    ...parts,
    engine,
    isSignedIn: () => userId !== undefined && options.session.state.get().userId === userId,
    onEnd(...offs) {
      if (signal.aborted) offAll(...offs)();
      else cleanUps.push(...offs);
    },
    async wipeHistory() {
      if (!local) return;
      try {
        await clearDeviceChats(account);
        await eraseStored(local);
      } finally {
        // The old keys may be gone even when a later step failed.
        await keys.renew();
        account.events.wiped.notify();
      }
    },
  };

  const updateEngine = () => engine.update(input());
  const updateSoon = afterChanges(updateEngine);
  account.onEnd(
    updateEngine,
    account.navigation.rememberTab,
    engine.stop,
    keys.e2ee.subscribe(updateSoon),
    account.navigation.state.subscribe(updateSoon),
    followAppState(engine.snapshot(), account.inCall),
    onConnected(engine, resumeMessengerReaders),
    onStreamReopened(account.events, resumeMessengerReaders),
  );
  if (local) {
    void keys.renew();
    void sealStoredRows(local);
  }
  for (const feature of options.features) feature.startAccount?.(account);
  return account;
}

const makeKeyManager = (userId: UserId, device: string, { kv }: LocalStore) =>
  new E2EE({ userId, deviceId: device, kv, directory: apiDirectory(chatApi, userId) });

/** Applies the user's erase options to rows that were stored before they were chosen. */
async function sealStoredRows(local: LocalStore) {
  try {
    await loadEraseOptions();
    await local.sealExisting();
  } catch {
    // The rows stay readable as they are, and the next start tries again.
  }
}

/** Takes the messages that only this device keeps off the screen. */
async function clearDeviceChats({ chats, engine }: Account) {
  const { forgetRemoved, clearLocal } = engine.snapshot();
  for (const { id, removed, deviceOnly } of chats.get()) {
    try {
      if (removed) await forgetRemoved(id);
      else if (deviceOnly) await clearLocal(id);
    } catch {
      // The wipe deletes these rows too, and it must run even when the store can't be opened.
    }
  }
}
