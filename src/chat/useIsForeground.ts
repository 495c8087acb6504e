/** Whether the app is in front; draws the caller again when that changes. */
import { useSyncExternalStore } from 'react';
import { appLife } from '#/platform/appLife';

const isForeground = () => appLife.state() === 'active';

export const useIsForeground = (): boolean =>
  useSyncExternalStore(appLife.onState, isForeground, isForeground);
