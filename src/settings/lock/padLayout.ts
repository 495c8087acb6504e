/** Fits the PIN pad into the window. */

export interface PadLayout {
  /** The header stands beside the keys instead of above them. */
  isWide: boolean;
  isCompact: boolean;
  keySize: number;
  gap: number;
}

const LOW_WINDOW = 600;
const SMALLEST_KEY = 48;
const LARGEST_KEY = 76;

/** `insets` is the sum of the top and bottom safe-area insets. */
export function padLayout(width: number, height: number, insets: number): PadLayout {
  const isCompact = height < LOW_WINDOW;
  const isWide = isCompact && width > height;
  // What is subtracted is the room for the header, the links and the margins.
  const byHeight = isWide ? (height - insets - 56) / 4.5 : (height - 430) / 4;
  const byWidth = ((isWide ? width / 2 : width) - 120) / 3;
  const keySize = Math.max(SMALLEST_KEY, Math.floor(Math.min(byHeight, byWidth, LARGEST_KEY)));
  return { isWide, isCompact, keySize, gap: Math.round(keySize / 6) };
}
