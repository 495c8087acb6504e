/** The shapes and colours of a bubble, made once for each theme and side. */
import { StyleSheet } from 'react-native';
import type { Theme } from '#/ui/theme/theme';
import { alpha, radius } from '#/ui/theme/tokens';

/** Where a bubble leans on its neighbour. */
const TIGHT = 6;
export const BUBBLE_SIDE = 12;
export const BUBBLE_TOP = 7;
/** What a bubble adds at its bottom for reactions to hang over. */
export const REACTION_ROOM = 10;

function createLook({ c }: Theme, mine: boolean) {
  const ink = c[mine ? 'bubble-out-fg' : 'bubble-in-fg'];
  const near = mine ? 'borderBottomRightRadius' : 'borderBottomLeftRadius';
  const joint = mine ? 'borderTopRightRadius' : 'borderTopLeftRadius';
  const styles = StyleSheet.create({
    body: {
      backgroundColor: c[mine ? 'bubble-out' : 'bubble-in'],
      borderRadius: radius.bubble,
      [near]: TIGHT,
      paddingHorizontal: BUBBLE_SIDE,
      paddingVertical: BUBBLE_TOP,
    },
    /** Another message of the same sender stands above. */
    joined: { [joint]: TIGHT },
    quote: {
      backgroundColor: mine ? alpha('#ffffff', 0.14) : c.control,
      borderLeftColor: mine ? alpha(ink, 0.7) : c.accent,
    },
    quoteName: { color: mine ? ink : c.accent },
    quoteText: { color: mine ? alpha(ink, 0.9) : c['fg-2'] },
  });
  return {
    ...styles,
    ink,
    metaInk: mine ? alpha(ink, 0.9) : c['fg-3'],
    feedback: mine ? ('onFill' as const) : ('surface' as const),
  };
}

export type BubbleLook = ReturnType<typeof createLook>;

const looks = new Map<string, BubbleLook>();

export function bubbleLook(theme: Theme, mine: boolean): BubbleLook {
  const key = `${theme.name} ${mine}`;
  const known = looks.get(key);
  if (known) return known;
  const look = createLook(theme, mine);
  looks.set(key, look);
  return look;
}
