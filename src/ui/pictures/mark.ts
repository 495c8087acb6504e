/**
 * The brand mark: two arms around a shared middle, and a tail that turns them into a Q.
 * `scripts/make-icons.mjs` draws the app's icons from it.
 */
export interface MarkGradient {
  /**
   * The gradient runs from (`x1`, `y1`) to (`x2`, `y2`), in the units of the mark's viewBox.
   */
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  /**
   * Offsets go from 0 at the start of the line to 1 at its end, in rising order and without
   * duplicates, because `Logo` uses them as keys.
   */
  stops: readonly { offset: number; color: string }[];
}

/**
 * Paths and gradients share one coordinate system, which spans 1 to 97 both ways, so a change to
 * the viewBox or a path has to keep the gradient lines in step.
 */
export const mark = {
  viewBox: { x: 1, y: 1, w: 96, h: 96 },
  leftArm:
    'M48.17 86.94A41 41 0 0 1 8.98 28.37A9 9 0 0 1 25.23 36.11A23 23 0 0 0 47.22 68.97A9 9 0 0 1 48.17 86.94Z',
  rightArm:
    'M28.37 8.98A41 41 0 0 1 86.94 48.17A9 9 0 0 1 68.97 47.22A23 23 0 0 0 36.11 25.23A9 9 0 0 1 28.37 8.98Z',
  tail: 'M60.85 73.58A9 9 0 0 1 73.58 60.85L90.55 77.82A9 9 0 0 1 77.82 90.55Z',
  gradients: {
    left: {
      x1: 44,
      y1: 88,
      x2: 14,
      y2: 24,
      stops: [
        { offset: 0, color: '#4244d2' },
        { offset: 0.55, color: '#5658ec' },
        { offset: 1, color: '#7173fa' },
      ],
    },
    right: {
      x1: 26,
      y1: 10,
      x2: 82,
      y2: 56,
      stops: [
        { offset: 0, color: '#494be0' },
        { offset: 0.35, color: '#6163f3' },
        { offset: 0.7, color: '#7d79ff' },
        { offset: 1, color: '#978cff' },
      ],
    },
    tail: {
      x1: 64,
      y1: 64,
      x2: 88,
      y2: 88,
      stops: [
        { offset: 0, color: '#8a83ff' },
        { offset: 1, color: '#bcb1ff' },
      ],
    },
  } satisfies Record<string, MarkGradient>,
} as const;
