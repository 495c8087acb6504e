/**
 * What the lists of chats and people have in common, so that their rows line up. The row height
 * is calculated from the font scale, so that long lists need not measure their rows.
 */

import { StyleSheet } from 'react-native';
import { useTextScale } from '#/ui/theme/largeText';
import { GUTTER, radius, space } from '#/ui/theme/tokens';

export const AVATAR_SIZE = 50;

const TEXT_LINES = 46;
const AROUND = 26;

export function useRowHeight(): number {
  return Math.ceil(AROUND + TEXT_LINES * useTextScale());
}

/** A hovered or pressed row shows as a rounded area slightly wider than its content. */
const ROW_MARGIN = space.sm;

/** The margins of a notice or a search field above a list. */
export const aboveList = { marginHorizontal: GUTTER, marginBottom: space.sm };

export const rowStyles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    marginHorizontal: ROW_MARGIN,
    paddingHorizontal: GUTTER - ROW_MARGIN,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  texts: { flex: 1, minWidth: 0, gap: space.xxs },
});
