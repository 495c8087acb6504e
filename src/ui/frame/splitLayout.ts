/** Whether list and conversation stand side by side, and how wide the list then is. */
export function splitLayout(width: number, height: number): { split: boolean; listWidth: number } {
  if (Math.min(width, height) < 600 || width < 672) return { split: false, listWidth: width };
  return { split: true, listWidth: width >= 1280 ? 380 : width >= 1024 ? 360 : 312 };
}
