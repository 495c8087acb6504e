/**
 * What the lists of chats and people have in common, so that their rows line up. The height of a
 * row follows the system's text size by calculation: a long list knows where every row stands
 * without measuring one.
 */
import { StyleSheet, useWindowDimensions } from 'react-native';
import { FONT_CAP, radius } from '#/ui/theme/tokens';

/** From the edge of the list to everything in it; that of screen titles. */
export const SIDE = 18;
export const AVATAR_SIZE = 50;

const TEXT_LINES = 46;
const AROUND = 26;

export function useRowHeight(): number {
  const { fontScale } = useWindowDimensions();
  return Math.ceil(AROUND + TEXT_LINES * Math.min(Math.max(fontScale, 1), FONT_CAP.ui));
}

/** Under the pointer a row shows as a rounded area that reaches beyond its content. */
const ROW_MARGIN = 8;

export const rowStyles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: ROW_MARGIN,
    paddingHorizontal: SIDE - ROW_MARGIN,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
