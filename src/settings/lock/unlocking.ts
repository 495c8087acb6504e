/**
 * The steps of the lock screen: which unlock method it offers, and where each system prompt leads.
 */
import type { Off } from '#/base/listeners';
import { createStore, patch } from '#/base/store';
import {
  appPinSet,
  biometricAvailable,
  isFloating,
  lockAvailable,
  lockUnread,
  openApp,
  readLockAgain,
  verifyBiometric,
  verifyDevice,
} from '#/lock/appLock';
import { appLife } from '#/platform/appLife';

interface UnlockingState {
  /** `system`: no PIN is stored. `choose`: the device check has passed, and a new PIN is due. */
  mode: 'reading' | 'pin' | 'system' | 'choose';
  hasBiometrics: boolean;
  /** The device check failed because the phone has no screen lock. */
  needsScreenLock: boolean;
}

/** Reads an unreadable setting again, and unlocks if the lock turns out to be off. */
async function openIfOff(): Promise<boolean> {
  const isOff = lockUnread() && (await readLockAgain()) === 'off';
  if (isOff) openApp();
  return isOff;
}

export function createUnlocking() {
  const state = createStore<UnlockingState>({
    mode: 'reading',
    hasBiometrics: false,
    needsScreenLock: false,
  });
  let isPromptDue = false;

  async function prepare() {
    if (await openIfOff()) return;
    // If the store doesn't answer, the phone's screen lock is the only way to unlock.
    const hasPin = await appPinSet().catch(() => false);
    const hasBiometrics = hasPin && (await biometricAvailable());
    // The device prompt sends the app to the background, and may have passed by now.
    if (state.get().mode === 'choose') return;
    patch(state, { mode: hasPin ? 'pin' : 'system', hasBiometrics });
    promptOnce();
  }

  function promptOnce() {
    const { mode, hasBiometrics } = state.get();
    if (!isPromptDue || mode === 'reading' || appLife.state() !== 'active' || isFloating()) return;
    isPromptDue = false;
    if (hasBiometrics) void withBiometrics();
    else if (mode === 'system') void withDevice();
  }

  async function withBiometrics() {
    if (await verifyBiometric()) openApp();
  }

  async function withDevice() {
    patch(state, { needsScreenLock: false });
    if (await openIfOff()) return;
    if (!(await verifyDevice())) patch(state, { needsScreenLock: !(await lockAvailable()) });
    else if (lockUnread()) openApp();
    else patch(state, { mode: 'choose' });
  }

  /** Leaving cancels the choice of a PIN, or the next person could make it. */
  function onLeft() {
    const { mode } = state.get();
    patch(state, { needsScreenLock: false, mode: mode === 'choose' ? 'reading' : mode });
    void prepare();
  }

  function start(): Off {
    isPromptDue = true;
    void prepare();
    const off = appLife.onState((now) => (now === 'background' ? onLeft() : promptOnce()));
    return () => {
      isPromptDue = false;
      off();
    };
  }

  return { state, start, withBiometrics, withDevice };
}
