/** Sends the user's current position, after showing it for confirmation. */
import { failAfter } from '#/base/failAfter';
import { t } from '#/i18n/t';
import { coordsText, encodeLocation } from '#/model/bodies/locationBody';
import { deviceLocation } from '#/platform/location';
import type { DeviceLocation } from '#/platform/location.types';
import type { Coordinates } from '#/platform/pickers.types';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { needSettings } from './alerts';
import type { AttachTarget } from './types';

export type LocateResult =
  { ok: true; pos: Coordinates } | { ok: false; reason: 'services_off' | 'unavailable' };

/**
 * A last known position within these bounds spares the user the wait for a fresh one.
 */
const RECENT_ENOUGH = { maxAgeMs: 60_000, accuracyMetres: 100 };
const FRESH_LIMIT_MS = 25_000;

/** When one of the two quick checks fails, a fresh fix is still worth trying. */
export async function locate(source: DeviceLocation): Promise<LocateResult> {
  // Only a clear "no" stops here. A check that fails counts as switched on.
  if (!(await source.servicesEnabled().catch(() => true))) {
    return { ok: false, reason: 'services_off' };
  }
  try {
    const recent = await source.lastKnown(RECENT_ENOUGH).catch(() => null);
    // A fresh position is requested only when the recent one is null. The await has to stay inside
    // the try, so that a failure or a wait beyond 25 seconds becomes 'unavailable' and doesn't
    // reject.
    return {
      ok: true,
      pos: recent ?? (await failAfter(source.current(), FRESH_LIMIT_MS, 'no position in time')),
    };
  } catch {
    return { ok: false, reason: 'unavailable' };
  }
}

/**
 * Called without an argument, it shows the general message.
 */
const noLocation = (isOff = false) =>
  Alert.alert(
    t('mob.attach.locationFailedTitle'),
    t(isOff ? 'mob.attach.locationOff' : 'mob.attach.locationUnavailable'),
  );

export async function shareLocation(target: AttachTarget): Promise<void> {
  if (!(await deviceLocation.ask())) return needSettings(t('mob.attach.permLocation'));
  const found = await locate(deviceLocation);
  // Finding a position can take many seconds, in which the account may end. Checked before the
  // failure alert too, as nothing may be shown after that.
  if (target.signal?.aborted) return;
  if (!found.ok) return noLocation(found.reason === 'services_off');
  // The sent body and the coordinates in the question both come from this one object, so they
  // can't differ.
  const place = { lat: found.pos.latitude, lng: found.pos.longitude };
  const body = encodeLocation(place);
  // A position that can't be encoded is reported like one that wasn't found.
  if (!body) return noLocation();
  const question = t('mob.attach.locationBody', { coords: coordsText(place) });
  if (await confirmAsk(t('mob.attach.locationTitle'), question, t('mob.attach.locationSend'))) {
    target.send(body);
  }
}
