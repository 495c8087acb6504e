/** The app's own update, offered whether or not somebody is signed in, but never during a call. */
import { useEffect } from 'react';
import { useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { useStore } from '#/base/store';
import { useAppLocked } from '#/lock/appLock';
import { updates as store, useAutoUpdateCheck, useUpdate } from '#/settings/update/appUpdates';
import { lazySheet } from '#/ui/frame/lazySheet';

const UpdateSheet = lazySheet(
  async () => (await import('#/settings/update/UpdateSheet')).UpdateSheet,
);

function UpdateOffer({ inCall = false }: { inCall?: boolean }) {
  const { sheet } = useUpdate();
  useAutoUpdateCheck(!inCall);
  const isLocked = useAppLocked();
  // The system's installer would cover the lock screen.
  useEffect(() => store?.holdUpdateInstall(inCall || isLocked), [inCall, isLocked]);
  return store && sheet ? <UpdateSheet updates={store} /> : null;
}

const SignedInOffer = () => <UpdateOffer inCall={useStore(useAccount().inCall)} />;

export const updates: Feature = { Overlay: SignedInOffer, SignedOutOverlay: UpdateOffer };
