/*
 * Covers what becomes of the picked file when shrinking fails, and which type a shrunk picture is
 * sent with. The picker and the renderer are replaced, while the picked file is written through
 * `cacheFiles`, so its size and its removal can be looked up there. Refusals pass through
 * `photoFailedText`, which lets each case match the text that a user would read.
 */
import { expect, test, vi } from 'vitest';
import { cacheFiles } from '#/platform/cacheFiles';
import { unreadableImage } from '#/platform/imagePlan';
import { renderImage } from '#/platform/imageRenderer';
import { pickers } from '#/platform/pickers';
import { MAX_PHOTO, photoFailedText, pickSquarePhoto } from './squarePhoto';

vi.mock('#/platform/imageRenderer');

test.each([
  ['an unreadable picture is refused', unreadableImage(new Error()), 1, /JPEG|supported/],
  ['a large photo that can’t be shrunk is refused', new Error('memory'), MAX_PHOTO + 1, /2 MB/],
  ['a small one goes as it was picked', new Error('memory'), MAX_PHOTO, /^accepted$/],
])('%s, and its copy is removed', async (_, failure, size, outcome) => {
  // The picked asset reports no `fileSize`, so the limit is held against this file: 2097153 bytes
  // are refused and 2097152 pass.
  const { uri } = await cacheFiles.write('cache/ImagePicker/a.jpg', new Uint8Array(size));
  vi.spyOn(pickers, 'pickSquare').mockResolvedValue({ uri, type: 'image', width: 0, height: 0 });
  vi.mocked(renderImage).mockRejectedValue(failure);
  const text = await pickSquarePhoto().then((photo) => {
    photo?.done();
    return 'accepted';
  }, photoFailedText);
  expect(text).toMatch(outcome);
  expect(cacheFiles.info(uri)).toBeNull();
});

test('a PNG is uploaded as JPEG', async () => {
  const picked = {
    uri: 'blob:a',
    type: 'image',
    width: 0,
    height: 0,
    mimeType: 'image/png',
  } as const;
  vi.spyOn(pickers, 'pickSquare').mockResolvedValue(picked);
  // Echoes the requested format, so the expected `image/jpeg` shows that a JPEG was asked for
  // although a PNG was picked.
  vi.mocked(renderImage).mockImplementation(async (uri, { format }) => {
    return { uri, name: '', size: 1, width: 1, height: 1, mime: `image/${format}` };
  });
  expect(await pickSquarePhoto()).toMatchObject({ type: 'image/jpeg' });
});
