/** The phone's image renderer. Native bitmaps are large, so each is released as soon as it can be. */
import { cacheFiles } from './cacheFiles';
import { planImage, unreadableImage } from './imagePlan';
import type { ImageRenderer } from './imageRenderer.types';

/**
 * Renders twice: first untouched, to decode the picture and learn its size, then with the planned
 * steps applied.
 */
export const renderImage: ImageRenderer = async (uri, options, path) => {
  const { ImageManipulator, SaveFormat } = await import('expo-image-manipulator');
  const context = ImageManipulator.manipulate(uri);
  // Grows as objects are created, so that a failure at any step releases just those that exist.
  const held: { release(): void }[] = [context];
  try {
    const source = await context.renderAsync().catch((error) => {
      throw unreadableImage(error);
    });
    held.push(source);
    const { area, output } = planImage(source.width, source.height, options);
    // The turn comes first because the area is measured on the turned picture: 4000 by 3000 with
    // one turn is planned as 3000 by 4000.
    if (options.turns) context.rotate(options.turns * 90);
    if (options.crop) context.crop(area);
    // Skipped when the cut already fits: 800 by 600 with a `maxSide` of 1000 keeps its size.
    if (output.width !== area.width || output.height !== area.height) context.resize(output);
    const image = await context.renderAsync();
    held.push(image);
    const saved = await image.saveAsync({
      format: options.format === 'webp' ? SaveFormat.WEBP : SaveFormat.JPEG,
      compress: options.quality / 100,
    });
    const file = await cacheFiles.move(saved.uri, path);
    return { ...file, mime: `image/${options.format}`, width: saved.width, height: saved.height };
  } finally {
    for (const object of held) object.release();
  }
};
