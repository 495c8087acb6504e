/** The style of the reveal. One choice is stored for all draws of the account. */
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { useLoad } from '#/ui/state/useLoad';

export const DRAW_ANIMS = ['roulette', 'shuffle', 'eliminate'] as const;
export const ANIM_META = 'draw-anim';

export type DrawAnim = (typeof DRAW_ANIMS)[number];

export const isDrawAnim = (value: unknown): value is DrawAnim =>
  DRAW_ANIMS.some((anim) => anim === value);

export function useDrawAnim(): [DrawAnim, (anim: DrawAnim) => void] {
  const store = useSpaceHost()?.store;
  const { value, set } = useLoad(async () => store?.getMeta(ANIM_META), [store]);
  function choose(anim: DrawAnim) {
    set(anim);
    // The choice still holds while this draw is open.
    store?.setMeta(ANIM_META, anim).catch((error) => console.warn('no style stored', error));
  }
  return [isDrawAnim(value) ? value : 'roulette', choose];
}
