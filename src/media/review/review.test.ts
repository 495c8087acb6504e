import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { E2EE_MAX_FILE } from '#/crypto/sealedFile';
import { FULL_CROP, type PhotoEdit } from '#/media/photos/photoEdit';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { cacheFiles } from '#/platform/cacheFiles';
import type { PickedAsset } from '#/platform/pickers.types';
import { setPhotoPref } from '#/ui/prefs/photoPref';
import { createReview, hasUnsavedWork } from './review';

const write = (name: string) => cacheFiles.write(`cache/${name}`, Uint8Array.of(1));
const cached = async () => (await cacheFiles.list('cache')).map(({ name }) => name);

afterEach(() => cacheFiles.remove('cache'));

/**
 * Opens a review with one item for each argument. An empty object gives an 8 by 6 image without a
 * name, type or size.
 */
async function open(...picked: Partial<PickedAsset>[]) {
  const assets = await Promise.all(
    picked.map(async (asset, i): Promise<PickedAsset> => {
      const { uri } = await write(`picked${i}`);
      return { uri, type: 'image', width: 8, height: 6, ...asset };
    }),
  );
  // Counts within one `open`, so the first rendering of each test is `made1`.
  let renderings = 0;
  // Writes a new file for each call, as the review is expected to delete the copies it replaces. A
  // PNG comes back as WebP, which shows whether the name and type follow the copy.
  const render = vi.fn(async (_uri: string, _edit: PhotoEdit, type = 'image/jpeg') => ({
    ...(await write(`made${++renderings}`)),
    mime: type.replace('png', 'webp'),
    width: 6,
    height: 8,
  }));
  const onEditFailed = vi.fn();
  return { assets, render, onEditFailed, review: createReview(assets, { render, onEditFailed }) };
}

test('sending hands on the edited copy, and deletes its source and what is too big', async () => {
  const tooBig = { type: 'video', fileSize: MAX_UPLOAD + 1 } as const;
  const { review, assets, render } = await open(
    { fileName: 'logo.v2.png', mimeType: 'image/png' },
    tooBig,
    {},
  );
  const crop = { x: 0, y: 0, w: 0.5, h: 0.5 };
  await review.rotate();
  await review.openCrop();
  review.setCrop(crop);
  await review.finishCrop();
  // The source is still the picked file, with turn and crop in one edit, so no edit is built upon
  // an earlier copy.
  expect(render).toHaveBeenLastCalledWith(assets[0]!.uri, { turns: 1, crop }, 'image/png');
  review.setCaption(review.state.get().items[0]!.key, ' Harbour ');
  // Without an argument the video, one byte above `MAX_UPLOAD`, is left out. Only the last
  // extension of the name changes, and the caption loses its outer spaces.
  expect(review.send()).toMatchObject([
    { asset: { fileName: 'logo.v2.webp', mimeType: 'image/webp', width: 6 }, caption: 'Harbour' },
    { asset: assets[2], caption: '' },
  ]);
  // Files that were handed on must survive this, as the preview discards its review after sending.
  review.discardAll();
  expect(review.send()).toEqual([]);
  expect(await cached()).toEqual(['picked2', 'made3']);
});

test('four turns, a full crop or a failed rendering leave the picked photo', async () => {
  const { review, render, onEditFailed } = await open({});
  // Four quarter turns add up to none, so the copies made on the way must go.
  for (let turn = 0; turn < 4; turn++) await review.rotate();
  await review.openCrop();
  review.setCrop(FULL_CROP);
  await review.finishCrop();
  // Fails just the next rendering; the photo should then stand as it did before the turn.
  render.mockRejectedValueOnce(new Error('out of memory'));
  await review.rotate();
  expect(onEditFailed).toHaveBeenCalledOnce();
  expect(hasUnsavedWork(review.state.get())).toBe(false);
  expect(await cached()).toEqual(['picked0']);
});

test('nothing else happens during a rendering, and its result goes when the review has ended', async () => {
  const { review, render } = await open({}, {});
  // Not awaited, so that the calls below arrive while the rendering is still running.
  const rotating = review.rotate();
  void review.rotate();
  void review.remove();
  expect(review.send()).toEqual([]);
  expect(review.state.get().items).toHaveLength(2);
  review.discardAll();
  // The rendering ends only after the review was discarded, so its file has to be deleted on
  // arrival.
  await rotating;
  expect(render).toHaveBeenCalledOnce();
  expect(await cached()).toEqual([]);
});

test('removing the last item selects the new last one', async () => {
  const { review } = await open({}, {}, {});
  // Removing index 2 of three leaves no item there, so the selection moves to 1.
  review.select(2);
  await review.remove();
  expect(review.state.get().index).toBe(1);
  expect(await cached()).toEqual(['picked0', 'picked1']);
});

test.each([
  ['video/mp4', true, true],
  ['image/gif', true, true],
  ['image/jpeg', true, false],
  ['image/jpeg', false, true],
  ['image/heic', false, false],
])(
  "%s above the chat's limit, compression %s: refused %s",
  async (mimeType, compress, isRefused) => {
    // The preference outlives the test, so it is set back to true even when an expectation fails.
    setPhotoPref({ compress });
    onTestFinished(() => setPhotoPref({ compress: true }));
    const type = mimeType.startsWith('video') ? 'video' : 'image';
    // One byte above the first limit used below. The expected refusals match `keepsSize`: videos
    // and GIFs go in their own size, a JPEG only without compression, and a HEIC photo is
    // converted either way.
    const { review } = await open({ type, mimeType, fileSize: E2EE_MAX_FILE + 1 });
    expect(review.send(E2EE_MAX_FILE)).toHaveLength(isRefused ? 0 : 1);
    // A refused item stays in the review and goes under the larger limit. One that was already
    // sent is gone, so the second call returns nothing.
    expect(review.send(MAX_UPLOAD)).toHaveLength(isRefused ? 1 : 0);
  },
);
