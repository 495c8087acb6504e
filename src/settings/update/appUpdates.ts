/** The one update store of the app. Updates need a phone and a download location with https. */
import { useEffect } from 'react';
import { useStore } from '#/base/store';
import { appLife } from '#/platform/appLife';
import { appUpdate } from '#/platform/appUpdate';
import { device } from '#/platform/device';
import { http } from '#/platform/http';
import { secureStore } from '#/platform/secureStore';
import { createUpdateState, createUpdateStore, type UpdateState } from './updateStore';

const base = device.build.downloadUrl;

export const installedBuild = appUpdate?.installedBuild ?? null;

/** Undefined where updates are off. */
export const updates =
  appUpdate && base.startsWith('https://')
    ? createUpdateStore({
        phone: appUpdate,
        base,
        fetch: http.fetch,
        storage: secureStore,
        isInFront: () => appLife.state() === 'active',
      })
    : undefined;

const state = updates?.state ?? createUpdateState();

export const useUpdate = (): UpdateState => useStore(state);

/** Checks now and on every return to the app, if the last check is long enough ago. */
export function useAutoUpdateCheck(isEnabled: boolean): void {
  useEffect(() => {
    if (!updates || !isEnabled) return;
    void updates.checkIfDue();
    return appLife.onState(updates.checkIfDue);
  }, [isEnabled]);
}
