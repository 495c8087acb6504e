/** The voice messages of the demo chats have no sound; only their progress moves. */
import { createStore, patch } from '#/base/store';
import { NOT_PLAYED, type Playback } from '#/media/voice/voicePlayback';

const TICK_MS = 120;
const STEP = 0.02;

export function createDemoPlayback(): Playback {
  const state = createStore(NOT_PLAYED);
  let timer: ReturnType<typeof setInterval> | undefined;
  const close = () => clearInterval(timer);

  // At 0.02 per 120 ms a message lasts about 6 seconds. The full bar stays for one tick, then the
  // next one stops the timer and resets the state.
  function tick() {
    const { progress } = state.get();
    if (progress < 1) return patch(state, { progress: Math.min(progress + STEP, 1) });
    close();
    state.set(NOT_PLAYED);
  }

  return {
    state,
    // Clears the old timer first, so two never run together. Pausing keeps the progress.
    toggle() {
      const playing = !state.get().playing;
      close();
      if (playing) timer = setInterval(tick, TICK_MS);
      patch(state, { playing });
    },
    seek: (progress) => patch(state, { progress }),
    setSpeed() {},
    close,
  };
}
