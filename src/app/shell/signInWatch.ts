/** Tells the user of sign-ins on devices that this phone has not seen, at most once a minute. */
import type { Off } from '#/base/listeners';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import { t } from '#/i18n/t';
import type { DeviceSession } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { Alert } from '#/ui/overlays/dialogs';

const GAP_MS = 60_000;
const NAMED = 4;

export function signInText(devices: readonly Pick<DeviceSession, 'device'>[]): string {
  const names = devices.map(({ device }) => device || t('shared.devices.unnamed'));
  if (names.length === 1) return t('mob.app.newSignIn', { device: names[0]! });
  const rest = names.length > NAMED ? '…' : '';
  const list = names.slice(0, NAMED).join(', ') + rest;
  return t('mob.app.newSignInMany', { count: names.length, devices: list });
}

export function watchSignIns(
  freshSignIns: () => Promise<DeviceSession[]>,
  showDevices: () => void,
): Off {
  let isOn = true;
  let gap = NO_WAIT;

  async function check() {
    if (appLife.state() !== 'active' || isWaiting(gap)) return;
    gap = waitFor(GAP_MS);
    // A failed check is repeated when the user next returns to the app.
    const devices = await freshSignIns().catch(() => []);
    if (!isOn || devices.length === 0) return;
    Alert.alert(t('shared.alert.newSignInTitle'), signInText(devices), [
      { text: t('mob.common.later'), style: 'cancel' },
      { text: t('mob.app.viewDevices'), onPress: showDevices },
    ]);
  }

  void check();
  const off = appLife.onState(() => void check());
  return () => {
    isOn = false;
    off();
  };
}
