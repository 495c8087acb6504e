/** Picture-in-picture on the phone. The system enters it by itself from Android 12 on. */
import ExpoPip from 'expo-pip';
import type { FloatingWindow } from './floatingWindow.types';

export const floatingWindow: FloatingWindow | null = {
  setPipEnabled(autoEnterEnabled) {
    try {
      ExpoPip.setPictureInPictureParams({ autoEnterEnabled, width: 9, height: 16 });
    } catch {
      // Some devices have the feature switched off; the call then goes on without a window.
    }
  },
  isInPip: () => ExpoPip.isInPipMode() === true,
};
