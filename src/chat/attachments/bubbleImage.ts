/** The shape of pictures in bubbles, remembered so that a row has its height before its picture loads. */
import { clamp } from '#/base/clamp';

export const BUBBLE_IMAGE = { width: 300, maxHeight: 360, minHeight: 150 } as const;

/** Width divided by height, limited to what a bubble shows. */
export function bubbleImageRatio(width: number, height: number): number | undefined {
  if (!(width > 0 && height > 0)) return undefined;
  const narrowest = BUBBLE_IMAGE.width / BUBBLE_IMAGE.maxHeight;
  const widest = BUBBLE_IMAGE.width / BUBBLE_IMAGE.minHeight;
  return clamp(width / height, narrowest, widest);
}

type Keys = (string | undefined)[];

/** Keeps the ratios that were stored last. A picture's keys are its media id and its preview. */
export function createRatioCache(limit = 2000) {
  const ratios = new Map<string, number>();
  return {
    get: (...keys: Keys) => keys.map((key) => (key ? ratios.get(key) : undefined)).find(Boolean),
    set(ratio: number, ...keys: Keys) {
      for (const key of keys) {
        if (!key) continue;
        ratios.delete(key);
        ratios.set(key, ratio);
        if (ratios.size > limit) ratios.delete(ratios.keys().next().value!);
      }
    },
  };
}
