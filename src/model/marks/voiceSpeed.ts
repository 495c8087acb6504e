/** How fast voice notes play: one speed for all of them, until the app ends. */
import { createStore, useStore } from '#/base/store';

export const VOICE_SPEEDS = [1, 1.5, 2] as const;

const speed = createStore<(typeof VOICE_SPEEDS)[number]>(VOICE_SPEEDS[0]);

export const voiceSpeed = speed.get;

export const nextVoiceSpeed = () =>
  speed.change((now) => VOICE_SPEEDS[VOICE_SPEEDS.indexOf(now) + 1] ?? VOICE_SPEEDS[0]);

export const useVoiceSpeed = () => useStore(speed);
