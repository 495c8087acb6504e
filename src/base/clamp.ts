/** Keeps a value between two bounds. `max` wins if they cross, and NaN stays NaN. */
export const clamp = (value: number, min: number, max: number) =>
  Math.min(max, Math.max(min, value));
