import type { KeepAwake } from './keepAwake.types';

export const keepAwake: KeepAwake = () => {
  // The browser refuses in a hidden tab or on a low battery; the screen then dims as usual.
  const lock = globalThis.navigator?.wakeLock?.request('screen').catch(() => null);
  return () => void lock?.then((sentinel) => sentinel?.release());
};
