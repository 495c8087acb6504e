/*
 * Tests how a photo is made ready for sending, and the geometry of editing it. A table runs
 * preparePhoto with small sample files and a fake encoder, and reduces each outcome to a short
 * text. Another test takes readyPhoto through real cache files, with only the renderer mocked, to
 * see what happens above the upload limit. The rest works on plain numbers: turning and dragging a
 * crop, and planning the area and size of a rendering.
 */
import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { concatBytes, u32be } from '#/crypto/bytes';
import { latin1 } from '#/media/metadata/containers';
import { readGps } from '#/media/metadata/locationBlock';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { cacheFiles } from '#/platform/cacheFiles';
import { planImage } from '#/platform/imagePlan';
import { renderImage } from '#/platform/imageRenderer';
import { localAddresses } from '#/platform/localAddresses';
import { cropHandleAt, dragCrop, isEdited, turnPhoto } from './photoEdit';
import { preparePhoto } from './preparePhoto';
import { readyPhoto } from './readyPhoto';

vi.mock('#/platform/imageRenderer');

/**
 * Only the JPEG is a real photo. The others carry just enough bytes to be told apart, and the
 * animated WebP mentions GPS in its XMP chunk.
 */
const PHOTOS = {
  jpeg: new Uint8Array(
    readFileSync(new URL('../metadata/vectors/located-MM.jpg', import.meta.url)),
  ),
  gif: latin1('GIF89a'.padEnd(99)),
  heic: concatBytes(u32be(16), latin1('ftypheic0000')),
  bmp: latin1('BM'.padEnd(99)),
  animated: latin1('RIFF\0\0\0\0WEBPANIM\0\0\0\0XMP \x04\0\0\0GPS!'),
};

/**
 * The small copy has 4 bytes and the large one 9000, far more than the 99 of the GIF and BMP
 * samples.
 */
function encoderOf(copy: 'small' | 'large' | 'fails') {
  return vi.fn(async () => {
    if (copy === 'fails') throw new Error('no encoder');
    const bytes = latin1('\xff\xd8\xff\xd9'.padEnd(copy === 'small' ? 4 : 9000));
    // The HEIC and BMP samples hold no place, and neither do the encoded bytes, so a copy "with
    // place" must have got it from here.
    const location = { latitude: 1, longitude: 2 };
    return { bytes, mime: 'image/jpeg', width: 1, height: 1, location };
  });
}

// The columns are the sample, whether to compress, whether to keep the location, the encoder's
// behaviour and the outcome. If the encoder fails, a BMP passes unchanged only when its location
// may stay, whereas a HEIC is refused even then.
test.each([
  ['gif', true, false, 'small', 'unchanged'],
  ['jpeg', true, false, 'small', 'copy'],
  ['jpeg', true, true, 'small', 'copy with place'],
  ['jpeg', true, false, 'large', 'scrubbed'],
  ['jpeg', true, false, 'fails', 'scrubbed'],
  ['jpeg', false, false, 'small', 'scrubbed'],
  ['jpeg', true, true, 'large', 'unchanged'],
  ['animated', true, false, 'small', 'scrubbed'],
  ['heic', false, false, 'large', 'copy'],
  ['heic', false, true, 'large', 'copy with place'],
  ['heic', true, true, 'fails', 'the HEIC photo could not be converted'],
  ['bmp', true, false, 'large', 'copy'],
  ['bmp', false, false, 'large', 'copy'],
  ['bmp', true, true, 'fails', 'unchanged'],
  ['bmp', true, false, 'fails', 'the location cannot be removed from this photo'],
] as const)(
  '%s, compress %s, location %s, encoder %s: %s',
  async (kind, compress, location, copy, expected) => {
    const encode = encoderOf(copy);
    // No result means the original can be sent, a result with a type is the encoder's copy, and
    // one without is the scrubbed original. Rejections are compared by message.
    const outcome = await preparePhoto(PHOTOS[kind], { compress, location }, encode).then(
      (photo) =>
        photo
          ? (photo.mime ? 'copy' : 'scrubbed') + (readGps(photo.bytes) ? ' with place' : '')
          : 'unchanged',
      (error: Error) => error.message,
    );
    expect(outcome).toBe(expected);
    // Decoding a picture is costly, so a failed encoding must not be tried again.
    expect(encode.mock.calls.length).toBeLessThanOrEqual(1);
  },
);

test('only the start of a photo that is too large to send is read, and its small copy is sent', async () => {
  // The added zeros alone reach the limit, so the file exceeds it by the size of the JPEG.
  const picked = concatBytes(PHOTOS.jpeg, new Uint8Array(MAX_UPLOAD));
  const { uri } = await cacheFiles.write('cache/picked', picked);
  const read = vi.spyOn(localAddresses, 'read');
  const photo = { uri, name: 'a.jpg', type: 'image/jpeg' };
  const render = vi.mocked(renderImage).mockImplementation(async (_uri, _options, path) => {
    const file = await cacheFiles.write(path, latin1('\xff\xd8\xff\xd9'));
    return { ...file, mime: 'image/jpeg', width: 1, height: 1 };
  });
  const ready = await readyPhoto(photo, { compress: true, location: true });
  // The mocked renderer writes a picture without metadata, and the photo object has no location,
  // so this place comes from the Exif block at the start of the picked file.
  expect(readGps(await localAddresses.read(ready!.uri))).toBeDefined();
  expect(read).not.toHaveBeenCalledWith(uri);

  render.mockRejectedValue(new Error('out of memory'));
  await expect(readyPhoto(photo, { compress: true, location: true })).rejects.toThrow('smaller');
  // The engine refuses it, because of its size.
  expect(await readyPhoto(photo, { compress: false, location: false })).toBeUndefined();
});

/**
 * Sums such as 0.1 + 0.3 are not exact in floating point, so each number only has to be close.
 */
const close = (rect: Record<string, number>) =>
  Object.fromEntries(Object.entries(rect).map(([key, value]) => [key, expect.closeTo(value)]));

test('a crop turns with its photo, and a nearly full one is no edit', () => {
  // A clockwise turn makes the distance from the bottom the new x: 1 - (0.1 + 0.3) = 0.6. The old
  // x becomes y, and width and height swap.
  const crop = { x: 0.2, y: 0.1, w: 0.5, h: 0.3 };
  expect(turnPhoto({ turns: 3, crop })).toEqual({
    turns: 0,
    crop: close({ x: 0.6, y: 0.2, w: 0.3, h: 0.5 }),
  });
  expect(isEdited({ turns: 0, crop: { x: 0.0005, y: 0, w: 0.9995, h: 1 } })).toBe(false);
  expect(isEdited({ turns: 0, crop: { x: 0, y: 0, w: 0.99, h: 1 } })).toBe(true);
});

test('a touch grabs the nearest corner, and a drag keeps the box inside and large enough', () => {
  // The box is narrower than two radii, so at x = 30 both upper corners are in reach, 30 and 35
  // away, and the nearer one must win.
  const box = { x: 0, y: 0, w: 65, h: 200 };
  const grabbed = [
    [30, 0],
    [35, 0],
    [30, 100],
    [150, 100],
  ].map(([x, y]) => cropHandleAt(x!, y!, box, 40));
  expect(grabbed).toEqual(['nw', 'ne', 'move', undefined]);
  const from = { x: 0.2, y: 0.2, w: 0.5, h: 0.5 };
  // The left edge would reach 0.8 but stops at 0.6, which is the right edge at 0.7 less the
  // minimum of 0.1. The top stops at 0.
  expect(dragCrop(from, 'nw', 0.6, -1)).toEqual(close({ x: 0.6, y: 0, w: 0.1, h: 0.7 }));
  expect(dragCrop(from, 'se', -1, 2)).toEqual(close({ x: 0.2, y: 0.2, w: 0.1, h: 0.8 }));
  // A move keeps the size, so y can be at most 1 - 0.5.
  expect(dragCrop(from, 'move', -1, 1)).toEqual(close({ ...from, x: 0, y: 0.5 }));
});

test('a rendering stays inside the turned picture and never enlarges it', () => {
  const options = { maxSide: 640, format: 'jpeg', quality: 85 } as const;
  // Turned, the picture measures 101 by 301. The crop starts at 50.5 and 150.5, rounded to 51 and
  // 151, so the size must be 50 by 150 to end exactly at the edges.
  expect(
    planImage(301, 101, { ...options, turns: 1, crop: { x: 0.5, y: 0.5, w: 0.5, h: 0.5 } }),
  ).toMatchObject({
    area: { originX: 51, originY: 151, width: 50, height: 150 },
    output: { width: 50, height: 150 },
  });
  // The square is centred, (4000 - 3000) / 2 = 500 from the left, and then reduced to the longest
  // side allowed.
  expect(planImage(4000, 3000, { ...options, crop: 'square' })).toMatchObject({
    area: { originX: 500, originY: 0, width: 3000, height: 3000 },
    output: { width: 640, height: 640 },
  });
});
