/** How fast voice notes play: one speed for all of them, until the app ends. */
import { useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';

export const VOICE_SPEEDS = [1, 1.5, 2] as const;

const { subscribe, notify } = createListeners();
let index = 0;

export const voiceSpeed = () => VOICE_SPEEDS[index]!;

export function nextVoiceSpeed() {
  index = (index + 1) % VOICE_SPEEDS.length;
  notify();
}

export const useVoiceSpeed = () => useSyncExternalStore(subscribe, voiceSpeed, voiceSpeed);
