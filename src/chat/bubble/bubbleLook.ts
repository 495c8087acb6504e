/** The shapes and colours of a bubble, created once for each theme and side. */
import { StyleSheet } from 'react-native';
import type { Theme } from '#/ui/theme/theme';
import { alpha, radius } from '#/ui/theme/tokens';

/** The radius of a corner that faces another bubble of the same sender. */
const TIGHT = 6;
export const BUBBLE_SIDE = 12;
export const BUBBLE_TOP = 7;
/** The rim of the bubble that shows around a picture. */
export const FRAME_EDGE = 3;
/** Extra padding at the bottom of a bubble, which its reactions overlap. */
export const REACTION_ROOM = 10;

/** Darkens the own bubble; a lighter fill would leave its white text too little contrast. */
const OWN_TINT = alpha('#000000', 0.18);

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
      // A letter with many combining marks would otherwise paint over the messages above.
      overflow: 'hidden',
    },
    /** The message above is from the same sender. */
    joined: { [joint]: TIGHT },
    quote: {
      backgroundColor: mine ? OWN_TINT : c.control,
      borderLeftColor: mine ? alpha(ink, 0.7) : c.accent,
    },
    quoteName: { color: mine ? ink : c.accent },
    quoteText: { color: mine ? alpha(ink, 0.9) : c['fg-2'] },
  });
  return {
    ...styles,
    ink,
    /** Icons and button texts of cards, what is drawn on that colour, and the fill behind it. */
    accent: mine ? ink : c.accent,
    onAccent: c[mine ? 'bubble-out' : 'accent-fg'],
    tint: mine ? OWN_TINT : alpha(c.accent, 0.1),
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
