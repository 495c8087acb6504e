/** The layout that the location and contact cards share: a picture, some lines and a button. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { BubbleLook } from '#/chat/bubble/bubbleLook';
import { AppText } from '#/ui/controls/AppText';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

interface ShareCardProps {
  look: BubbleLook;
  picture: ReactNode;
  isRound?: boolean;
  title: string;
  /**
   * Callers may pass optional fields as they are: undefined and empty entries are left out. Each
   * text is also the React key of its line, so the lines of one card should differ.
   */
  lines: readonly (string | undefined)[];
  /**
   * Applies to the lines only; the title doesn't receive it.
   */
  selectable?: boolean;
  children?: ReactNode;
}

export function ShareCard({
  look,
  picture,
  isRound,
  title,
  lines,
  selectable,
  children,
}: ShareCardProps) {
  // Later styles win, so `round` replaces the corner radius of `picture`. The children come below
  // the row and take the full width of the card, which is where both cards put their button.
  return (
    <View style={styles.card}>
      <View style={styles.row}>
        <View style={[styles.picture, isRound && styles.round, { backgroundColor: look.tint }]}>
          {picture}
        </View>
        <View style={styles.lines}>
          <AppText size="input" weight="600" numberOfLines={2} style={{ color: look.ink }}>
            {title}
          </AppText>
          {lines.filter(Boolean).map((line) => (
            <AppText
              key={line}
              size="small"
              numberOfLines={2}
              selectable={selectable}
              style={[styles.line, look.quoteText]}
            >
              {line}
            </AppText>
          ))}
        </View>
      </View>
      {children}
    </View>
  );
}

/**
 * The card is 236 wide but shrinks with a narrower bubble. In `lines`, `flex: 1` with `minWidth:
 * 0` lets a long title wrap and be cut after two lines instead of pushing the row wider than the
 * card.
 */
const styles = StyleSheet.create({
  card: { width: 236, maxWidth: '100%', gap: space.sm, paddingTop: space.xs },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  picture: {
    width: TOUCH,
    height: TOUCH,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  round: { borderRadius: radius.pill },
  lines: { flex: 1, minWidth: 0 },
  line: { fontVariant: ['tabular-nums'] },
});
