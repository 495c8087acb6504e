/** Table columns grow with the system's text size, or large text would break words and numbers. */

/** One column still fits on the narrowest phone, so a cell is read without scrolling sideways. */
const MAX_WIDTH = 280;

export const grownWidth = (width: number, fontScale: number) =>
  Math.max(width, Math.min(MAX_WIDTH, Math.round(width * fontScale)));
