/** Picture-in-picture on the phone. The system enters it by itself from Android 12 on. */
import ExpoPip from 'expo-pip';
import type { FloatingWindow } from './floatingWindow.types';

let isEnabled = false;
const listeners = new Set<() => void>();

export const floatingWindow: FloatingWindow | null = {
  setPipEnabled(autoEnterEnabled) {
    const isEnding = isEnabled && !autoEnterEnabled;
    isEnabled = autoEnterEnabled;
    try {
      ExpoPip.setPictureInPictureParams({ autoEnterEnabled, width: 9, height: 16 });
    } catch {
      // Some devices have the feature switched off; the call then goes on without a window.
    }
    if (isEnding) for (const listener of listeners) listener();
  },
  isPipEnabled: () => isEnabled,
  onPipDisabled(listener) {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
  isInPip: () => ExpoPip.isInPipMode() === true,
};
