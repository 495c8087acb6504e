import { expect, test, vi } from 'vitest';
import { cacheFiles } from '#/platform/cacheFiles';
import { unreadableImage } from '#/platform/imagePlan';
import { pickers } from '#/platform/pickers';
import { shrink } from './imageShrink';
import { MAX_PHOTO, photoFailedText, pickSquarePhoto } from './squarePhoto';

vi.mock('./imageShrink');

test.each([
  ['an unreadable picture is refused', unreadableImage(new Error()), 1, /JPEG|supported/],
  ['a large photo that can’t be shrunk is refused', new Error('memory'), MAX_PHOTO + 1, /2 MB/],
  ['a small one goes as it was picked', new Error('memory'), MAX_PHOTO, /^accepted$/],
])('%s, and its copy is removed', async (_, failure, size, outcome) => {
  const { uri } = await cacheFiles.write('cache/ImagePicker/a.jpg', new Uint8Array(size));
  vi.spyOn(pickers, 'pickSquare').mockResolvedValue({ uri, type: 'image', width: 0, height: 0 });
  vi.mocked(shrink).mockRejectedValue(failure);
  const text = await pickSquarePhoto().then((photo) => {
    photo?.done();
    return 'accepted';
  }, photoFailedText);
  expect(text).toMatch(outcome);
  expect(cacheFiles.info(uri)).toBeNull();
});
