/** Shows a shared place on a map of the user's choice. Only the chosen app receives the place. */
import { t } from '#/i18n/t';
import { lockStamp } from '#/lock/appLock';
import { geoUrl, googleMapsUrl, mapLink } from '#/model/bodies/locationBody';
import type { SharedLocation } from '#/model/records';
import { links } from '#/platform/links';
import { Alert } from '#/ui/overlays/dialogs';
import { alertOpenFailed } from './links';

/** The first address that something on the device can open. */
async function openFirst(addresses: readonly string[]): Promise<void> {
  for (const address of addresses) {
    try {
      await links.open(address);
      return;
    } catch {
      // No app handles this address; try the next one.
    }
  }
  alertOpenFailed();
}

export function openPlace(place: SharedLocation): void {
  const asked = lockStamp();
  const page = mapLink(place).href;
  const choice = (text: string, addresses: string[]) => ({
    text,
    onPress: () => {
      // If the app was locked in between, somebody else may be choosing.
      if (lockStamp() === asked) void openFirst(addresses);
    },
  });
  Alert.alert(
    t('shared.share.openMap'),
    t('mob.map.body'),
    [
      choice(t('mob.map.browser'), [page]),
      choice(t('mob.map.other'), [geoUrl(place), page]),
      choice('Google Maps', [googleMapsUrl(place), page]),
    ],
    { cancelable: true },
  );
}
