/** The browser's position. It asks for the permission only when a position is read. */
import type { DeviceLocation } from './location.types';

const read = (options: PositionOptions) =>
  new Promise<GeolocationCoordinates>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, options);
  });

export const deviceLocation: DeviceLocation = {
  // Any cached position will do and the timeout is 1 ms, because the read serves only to bring up
  // the prompt. A timeout therefore counts as true; only a refusal gives false.
  ask: () =>
    read({ maximumAge: Number.POSITIVE_INFINITY, timeout: 1 }).then(
      () => true,
      (error: GeolocationPositionError) => error.code !== error.PERMISSION_DENIED,
    ),
  servicesEnabled: async () => 'geolocation' in navigator,
  async lastKnown({ maxAgeMs, accuracyMetres }) {
    // A timeout of 0 leaves only the browser's cache to answer, and the read rejects when that
    // holds nothing young enough.
    const position = await read({ maximumAge: maxAgeMs, timeout: 0 });
    return position.accuracy <= accuracyMetres ? position : null;
  },
  current: () => read({ enableHighAccuracy: true }),
};
