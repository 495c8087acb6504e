/** The built-in stickers: a large emoji with a caption in the reader's own language. */
import { keyIn, t } from '#/i18n/t';
import type { StickerRef } from '#/model/records';
import { bodyMarker, readBody, writeBody } from './markerBody';

export interface Sticker {
  id: string;
  emoji: string;
  /** The tile takes its colours from this angle on the colour wheel. */
  hue: number;
}

export const STICKER_MARKER = bodyMarker('qm-sticker');

/** In the order in which they are offered. */
export const STICKERS: readonly Sticker[] = [
  { id: 'ok', emoji: '\u{1f44d}', hue: 250 },
  { id: 'thanks', emoji: '\u{1f64f}', hue: 150 },
  { id: 'ready', emoji: '\u{1f4aa}', hue: 30 },
  { id: 'done', emoji: '\u2705', hue: 140 },
  { id: 'haha', emoji: '\u{1f602}', hue: 48 },
  { id: 'love', emoji: '\u2764\ufe0f', hue: 340 },
  { id: 'party', emoji: '\u{1f389}', hue: 290 },
  { id: 'sorry', emoji: '\u{1f97a}', hue: 210 },
  { id: 'wait', emoji: '\u23f3', hue: 20 },
  { id: 'otw', emoji: '\u{1f6f5}', hue: 190 },
  { id: 'morning', emoji: '\u2600\ufe0f', hue: 40 },
  { id: 'night', emoji: '\u{1f319}', hue: 240 },
];

export const stickerById = (id: unknown) => STICKERS.find((sticker) => sticker.id === id);

export const stickerKey = (id: string) => keyIn('shared.sticker', id);

export const stickerText = (id: string) => `${stickerById(id)?.emoji ?? ''} ${t(stickerKey(id))}`;

export function encodeSticker(id: string): string | undefined {
  return stickerById(id) && writeBody(STICKER_MARKER, { s: id });
}

export function decodeSticker(body: string): StickerRef | undefined {
  const sticker = stickerById(readBody(STICKER_MARKER, body)?.s);
  return sticker && { id: sticker.id };
}
