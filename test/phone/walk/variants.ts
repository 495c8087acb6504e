/** The sizes, text sizes and languages in which `npm run walk:phone` shows every screen. */
export interface Variant {
  width: number;
  height: number;
  /**
   * Multiplies the text size: 1.3 is shown as 130 % in the title.
   */
  fontScale: number;
  language: 'en' | 'id';
  /** Shown only on screens with a field. */
  keyboardHeight?: number;
}

/**
 * Upright sizes in dp.
 */
const PHONES = [
  { width: 360, height: 740 },
  { width: 320, height: 568 },
];

/**
 * Two sizes, two languages and three text sizes make 12 variants.
 */
const upright = PHONES.flatMap((size) =>
  (['en', 'id'] as const).flatMap((language) =>
    [1, 1.3, 2].map((fontScale): Variant => ({ ...size, fontScale, language })),
  ),
);

/**
 * The order here is the order of the pictures on a page. The seven extra variants bring the total
 * to 19, of which `showVariants` skips the four with a keyboard if the screen has no field to type
 * in.
 */
export const VARIANTS: Variant[] = [
  ...upright,
  { width: 1100, height: 800, fontScale: 1, language: 'en' },
  { width: 740, height: 360, fontScale: 1, language: 'en' },
  { width: 740, height: 360, fontScale: 1.3, language: 'en' },
  { width: 360, height: 740, fontScale: 1, language: 'en', keyboardHeight: 300 },
  { width: 320, height: 568, fontScale: 1, language: 'en', keyboardHeight: 260 },
  { width: 320, height: 568, fontScale: 2, language: 'en', keyboardHeight: 260 },
  { width: 740, height: 360, fontScale: 1, language: 'en', keyboardHeight: 200 },
];

/**
 * The title is both the caption and a column of `faults.tsv`, so two variants must not share one.
 * Variants that differ only in the keyboard's height would.
 */
export const nameOfVariant = (variant: Variant): string => {
  const { width, height, fontScale, language, keyboardHeight } = variant;
  const size = `${width}x${height} ${fontScale * 100} % ${language}`;
  return keyboardHeight ? `${size} keyboard` : size;
};
