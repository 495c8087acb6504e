/** The arithmetic of turning and cropping a photo before it is sent. */
import { clamp } from '#/base/clamp';
import type { CropRect } from '#/platform/imageRenderer.types';

export interface PhotoEdit {
  /** Quarter turns clockwise, 0 to 3. */
  turns: number;
  crop?: CropRect;
}

/** Screen points. */
export interface ViewRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export type CropHandle = 'nw' | 'ne' | 'sw' | 'se' | 'move';

export const FULL_CROP: CropRect = { x: 0, y: 0, w: 1, h: 1 };
export const noEdit: PhotoEdit = { turns: 0 };
export const MIN_CROP = 0.1;
/** The most items that one pick or one incoming share hands on. */
export const MAX_PICK = 10;

export const isFullCrop = (crop: CropRect | undefined) =>
  !crop || (crop.x <= 0.001 && crop.y <= 0.001 && crop.w >= 0.998 && crop.h >= 0.998);

export const isEdited = (edit: PhotoEdit) => edit.turns !== 0 || !isFullCrop(edit.crop);

export const canEditPhoto = (mime: string) => /^image\/(jpe?g|png|webp|hei[cf])$/i.test(mime);

export const indexAfterRemove = (index: number, count: number) =>
  Math.max(0, Math.min(index, count - 2));

/** One more quarter turn; the crop keeps covering the same part of the picture. */
export function turnPhoto({ turns, crop }: PhotoEdit): PhotoEdit {
  const turned = crop && { x: Math.max(0, 1 - (crop.y + crop.h)), y: crop.x, w: crop.h, h: crop.w };
  return { turns: (turns + 1) % 4, ...(!isFullCrop(turned) && { crop: turned }) };
}

export function fitRect(width: number, height: number, boxW: number, boxH: number): ViewRect {
  if (Math.min(width, height, boxW, boxH) <= 0) return { x: 0, y: 0, w: 0, h: 0 };
  const scale = Math.min(boxW / width, boxH / height);
  const [w, h] = [width * scale, height * scale];
  return { x: (boxW - w) / 2, y: (boxH - h) / 2, w, h };
}

export const cornersOf = ({ x, y, w, h }: ViewRect) =>
  [
    { handle: 'nw', x, y },
    { handle: 'ne', x: x + w, y },
    { handle: 'sw', x, y: y + h },
    { handle: 'se', x: x + w, y: y + h },
  ] as const;

export function cropHandleAt(
  px: number,
  py: number,
  box: ViewRect,
  radius: number,
): CropHandle | undefined {
  let nearest: { handle: CropHandle; distance: number } | undefined;
  for (const { handle, x, y } of cornersOf(box)) {
    const distance = Math.hypot(px - x, py - y);
    if (distance <= radius && (!nearest || distance < nearest.distance)) {
      nearest = { handle, distance };
    }
  }
  const isInside = px >= box.x && px <= box.x + box.w && py >= box.y && py <= box.y + box.h;
  return nearest?.handle ?? (isInside ? 'move' : undefined);
}

/** `dx` and `dy` are the whole movement since the drag began, as fractions of the picture. */
export function dragCrop(from: CropRect, handle: CropHandle, dx: number, dy: number): CropRect {
  if (handle === 'move') {
    return { ...from, x: clamp(from.x + dx, 0, 1 - from.w), y: clamp(from.y + dy, 0, 1 - from.h) };
  }
  let [left, top, right, bottom] = [from.x, from.y, from.x + from.w, from.y + from.h];
  if (handle.endsWith('w')) left = clamp(left + dx, 0, right - MIN_CROP);
  else right = clamp(right + dx, left + MIN_CROP, 1);
  if (handle.startsWith('n')) top = clamp(top + dy, 0, bottom - MIN_CROP);
  else bottom = clamp(bottom + dy, top + MIN_CROP, 1);
  return { x: left, y: top, w: right - left, h: bottom - top };
}
