/** Turns, crops, shrinks and re-encodes pictures. The result is upright and has no metadata. */
import type { LocalFile } from './cacheFiles.types';

/** Fractions of the turned picture. */
export interface CropRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface RenderOptions {
  /** Quarter turns clockwise, applied before the crop. */
  turns?: number;
  /** "square" is the largest centred square. */
  crop?: CropRect | 'square';
  /** Pixels. A smaller picture is not enlarged. */
  maxSide: number;
  format: 'jpeg' | 'webp';
  /** From 0 to 100. */
  quality: number;
}

export interface RenderedImage extends LocalFile {
  mime: string;
  width: number;
  height: number;
}

/** Writes the result to a cache path. Rejects with `unreadableImage` when decoding fails. */
export type ImageRenderer = (
  uri: string,
  options: RenderOptions,
  path: string,
) => Promise<RenderedImage>;
