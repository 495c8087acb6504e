/** Whether the app is in the foreground. The caller renders again when that changes. */
import { useSyncExternalStore } from 'react';
import { appLife } from '#/platform/appLife';

const isForeground = () => appLife.state() === 'active';

export const useIsForeground = (): boolean =>
  useSyncExternalStore(appLife.onState, isForeground, isForeground);
