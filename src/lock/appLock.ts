/**
 * The one lock of the app, for every server and account on the phone. It hides the app from somebody
 * who holds the unlocked phone; it encrypts nothing.
 */

import { useSyncExternalStore } from 'react';
import { failAfter } from '#/base/failAfter';
import { t } from '#/i18n/t';
import { appLife } from '#/platform/appLife';
import { floatingWindow } from '#/platform/calls/floatingWindow';
import { guardPermissionRequests } from '#/platform/permissionRequest';
import { screenGuard } from '#/platform/screenGuard';
import { secureStore } from '#/platform/secureStore';
import { createLockState } from './lockState';
import { checkPin, hasPin, type PinStorage, pinHold, savePin } from './pin';

const SETTING = 'qm-applock';
const PIN = 'qm-applock-pin';
const ONLY_HERE = { onlyWhileUnlocked: true };
const READ_MS = 3_000;

const { userCheck, privacy } = screenGuard;

export function hideRecentsPicture(hidden: boolean): void {
  // This fails when the app has no window, and then there is no thumbnail to hide.
  privacy?.hideFromRecents(hidden).catch(() => {});
}

const state = createLockState({
  storage: {
    read: () => secureStore.get(SETTING),
    write: (text) => secureStore.set(SETTING, text),
    async forget() {
      await secureStore.delete(SETTING);
      await secureStore.delete(PIN, ONLY_HERE);
    },
  },
  appLife,
  floatingWindow,
  hideRecentsPicture,
  // If this fails, the library still refuses the next prompt, and the PIN is left.
  cancelPrompt: () => void userCheck?.cancel().catch(() => {}),
});
guardPermissionRequests(state.duringQuestion);

export const initAppLock = state.init;
export const readLockAgain = state.readAgain;
export const setAppLock = state.set;
export const forgetAppLock = state.forget;
export const openApp = state.open;
export const isAppLocked = state.isLocked;
export const lockSeconds = state.seconds;
export const lockUnread = state.isUnread;
export const lockStamp = state.stamp;
export const { isFloating, whenUnlocked } = state;

export const useAppLocked = (): boolean =>
  useSyncExternalStore(state.subscribe, state.isLocked, state.isLocked);
/** Also true while the lock is on and the user is away. */
export const useAppHidden = (): boolean =>
  useSyncExternalStore(state.subscribe, state.isHidden, state.isHidden);
export const useLockSeconds = (): number | null =>
  useSyncExternalStore(state.subscribe, state.seconds, state.seconds);

/** If the system can't tell, this and `biometricAvailable` resolve to false. */
export const lockAvailable = async (): Promise<boolean> =>
  (await userCheck?.available().catch(() => false)) ?? false;
export const biometricAvailable = async (): Promise<boolean> =>
  (await userCheck?.biometric().catch(() => false)) ?? false;

export const verifyBiometric = (): Promise<boolean> =>
  state.prompt(
    async () =>
      userCheck?.ask({ message: t('mob.lock.prompt'), cancel: t('mob.pin.usePin') }) ?? false,
  );

export const verifyDevice = (): Promise<boolean> =>
  state.prompt(
    async () =>
      userCheck?.ask({
        message: t('mob.lock.prompt'),
        cancel: t('mob.common.cancel'),
        screenLock: t('mob.lock.usePasscode'),
      }) ?? false,
  );

const pinSlot: PinStorage = {
  read: () => secureStore.get(PIN, ONLY_HERE),
  write: (text) => secureStore.set(PIN, text, ONLY_HERE),
};

export const appPinSet = (): Promise<boolean> =>
  failAfter(hasPin(pinSlot), READ_MS, 'lock storage unavailable');

export const pinHeld = () => pinHold(pinSlot, Date.now());
export const verifyPin = (pin: string) => checkPin(pinSlot, pin, Date.now());
export const choosePin = (pin: string) => savePin(pinSlot, pin);

let holds = 0;

/** Blocks screenshots until every caller has called the returned release function. */
export function holdSecure(): () => void {
  let isHeld = true;
  holds += 1;
  // Set it on every call, because Android may have recreated the window.
  // It fails when the app has no window, and then there is nothing to capture.
  privacy?.secure(true).catch(() => {});
  return () => {
    if (!isHeld) return;
    isHeld = false;
    holds -= 1;
    // A failure leaves screenshots blocked, which is the safe side.
    if (holds === 0) privacy?.secure(false).catch(() => {});
  };
}
