/** What both image renderers share: the pixel arithmetic and the error for undecodable files. */
import type { RenderOptions } from './imageRenderer.types';

export const IMAGE_UNREADABLE = 'ERR_IMAGE_UNDECODABLE';

export const unreadableImage = (cause: unknown): Error =>
  Object.assign(new Error('image could not be decoded'), { code: IMAGE_UNREADABLE, cause });

/** Whole pixels, at least one, and never past the edge. */
function span(start: number, length: number, total: number): [number, number] {
  const from = Math.min(total - 1, Math.max(0, Math.round(start)));
  return [from, Math.min(total - from, Math.max(1, Math.round(length)))];
}

/** For a source of the given size: its size once turned, the area to cut, and the output size. */
export function planImage(width: number, height: number, options: RenderOptions) {
  const { turns = 0, crop = { x: 0, y: 0, w: 1, h: 1 }, maxSide } = options;
  const [w, h] = turns % 2 === 0 ? [width, height] : [height, width];
  const side = Math.min(w, h);
  const wanted =
    crop === 'square'
      ? { x: (w - side) / 2, y: (h - side) / 2, w: side, h: side }
      : { x: crop.x * w, y: crop.y * h, w: crop.w * w, h: crop.h * h };
  const [originX, cutWidth] = span(wanted.x, wanted.w, w);
  const [originY, cutHeight] = span(wanted.y, wanted.h, h);
  const scale = Math.min(1, maxSide / Math.max(cutWidth, cutHeight));
  const scaled = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  return {
    turned: { width: w, height: h },
    area: { originX, originY, width: cutWidth, height: cutHeight },
    output: { width: scaled(cutWidth), height: scaled(cutHeight) },
  };
}
