import { randomBytes } from 'node:crypto';
import { concatBytes } from '#/crypto/bytes';
import { gpsFromCoordinates } from '#/media/metadata/locationBlock';
import { scrubGps } from '#/media/metadata/scrubGps';
import { withGps } from '#/media/metadata/withGps';
import { type Bench, ratioOf } from './measure';

/** Random bytes stand for the compressed picture, all of which is searched for an appended video. */
function scrubRatio() {
  const scan = concatBytes(Uint8Array.of(0xff, 0xd8, 0xff, 0xda), randomBytes(10_000_000));
  const place = gpsFromCoordinates({ latitude: -6.2, longitude: 106.8 })!;
  const photo = withGps({ bytes: scan, mime: 'image/jpeg', width: 4000, height: 3000 }, place);
  return ratioOf(
    async () => {
      if (!scrubGps(photo)?.changed) throw new Error('the location was not found');
    },
    async () => photo.slice(),
  );
}

export const benches: Bench[] = [
  { name: 'scrubbing a JPEG of 10 MB against copying it', limit: 12, ratio: scrubRatio },
];
