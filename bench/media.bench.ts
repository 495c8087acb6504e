/*
 * Times the removal of a location from a JPEG against a plain copy of its bytes. The photo is
 * built once, with `withGps` putting in the location that `scrubGps` must find in every round. A
 * pass that changes nothing throws, so it cannot pass for a fast one.
 */
import { randomBytes } from 'node:crypto';
import { concatBytes } from '#/crypto/bytes';
import { latin1 } from '#/media/metadata/containers';
import { gpsFromCoordinates } from '#/media/metadata/locationBlock';
import { scrubGps } from '#/media/metadata/scrubGps';
import { withGps } from '#/media/metadata/withGps';
import { type Bench, fastestOf, ratioOf } from './measure';

/** Random bytes stand for the compressed picture, in which a zero follows every 0xFF. */
function scrubRatio() {
  const data = randomBytes(10_000_000);
  // An 0xFF followed by another value could read as a marker inside the picture.
  for (let at = data.indexOf(0xff); at >= 0; at = data.indexOf(0xff, at + 1)) data[at + 1] = 0;
  const scan = concatBytes(latin1('\xff\xd8\xff\xda\0\x02'), data, latin1('\xff\xd9'));
  const place = gpsFromCoordinates({ latitude: -6.2, longitude: 106.8 })!;
  const photo = withGps({ bytes: scan, mime: 'image/jpeg', width: 4000, height: 3000 }, place);
  return ratioOf(
    async () => {
      if (!scrubGps(photo)?.changed) throw new Error('the location was not found');
    },
    async () => photo.slice(),
    21,
    fastestOf,
  );
}

export const benches: Bench[] = [
  { name: 'scrubbing a JPEG of 10 MB against copying it', limit: 12, ratio: scrubRatio },
];
