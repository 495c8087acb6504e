import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import type { KeepAwake } from './keepAwake.types';

/** Both calls fail while the app has no activity, and then there is no screen to keep on. */
const ignoreMissingActivity = () => {};

export const keepAwake: KeepAwake = (tag) => {
  activateKeepAwakeAsync(tag).catch(ignoreMissingActivity);
  return () => void deactivateKeepAwake(tag).catch(ignoreMissingActivity);
};
