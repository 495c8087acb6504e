/**
 * Keeps a number on one line: broken over two, it reads as two numbers. The size is estimated
 * rather than measured, so the first frame is right, and the browser behaves like the phone.
 */
import { useWindowDimensions } from 'react-native';
import { FONT_CAP } from '#/ui/theme/tokens';

/** Widths of bold characters as shares of the font size, rounded up. */
const NARROW_WIDTH = 0.32;
const WIDE_WIDTH = 0.62;
const NARROW = /[\s.,]/g;

/** A number that would need less than this wraps after all. */
const MIN_SIZE = 11;
/** Sheets are no wider than this, whatever the window. */
const MAX_FRAME_WIDTH = 600;

/** The `AppText` props that fit `text` into `room`, at up to `size` and the usual font scale. */
export function figureFit(text: string, size: number, room: number) {
  const wide = text.replace(NARROW, '').length;
  const width = wide * WIDE_WIDTH + (text.length - wide) * NARROW_WIDTH;
  const largest = Math.max(MIN_SIZE, Math.floor(room / width));
  return {
    size: Math.min(size, largest),
    maxFontSizeMultiplier: Math.min(FONT_CAP.ui, Math.max(1, largest / size)),
  };
}

/** `inset` is the width that gutters, paddings and icons take from the figure's line. */
export function useFigureFit(text: string, size: number, inset: number) {
  return figureFit(text, size, Math.min(useWindowDimensions().width, MAX_FRAME_WIDTH) - inset);
}
