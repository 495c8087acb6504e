/** The browser's image renderer: one drawing step onto a canvas of the output size. */
import { putBlob } from './cacheFiles.web';
import { planImage, unreadableImage } from './imagePlan';
import type { ImageRenderer } from './imageRenderer.types';

export const renderImage: ImageRenderer = async (uri, options, path) => {
  // Only a decoding error becomes `unreadableImage`. A failed fetch is rejected as it is.
  const source = await createImageBitmap(await (await fetch(uri)).blob()).catch((error) => {
    throw unreadableImage(error);
  });
  const { turned, area, output } = planImage(source.width, source.height, options);
  const canvas = new OffscreenCanvas(output.width, output.height);
  const context = canvas.getContext('2d')!;
  if (options.format === 'jpeg') {
    // JPEG has no transparency, and transparent areas would come out black.
    context.fillStyle = 'white';
    context.fillRect(0, 0, output.width, output.height);
  }
  context.imageSmoothingQuality = 'high';
  // Canvas steps act on the drawing in reverse: it is centred on the origin, turned, moved, then
  // scaled. For 4000 by 3000 with one turn, a square crop and a `maxSide` of 1000, the centre
  // moves to 1500, 1500 and lands at 500, 500.
  context.scale(output.width / area.width, output.height / area.height);
  context.translate(turned.width / 2 - area.originX, turned.height / 2 - area.originY);
  context.rotate(((options.turns ?? 0) * Math.PI) / 2);
  context.drawImage(source, -source.width / 2, -source.height / 2);
  source.close();
  const type = `image/${options.format}`;
  const blob = await canvas.convertToBlob({ type, quality: options.quality / 100 });
  // The type comes from the blob, since a browser that can't encode the wanted format falls back
  // to PNG.
  return { ...putBlob(path, blob), mime: blob.type, ...output };
};
