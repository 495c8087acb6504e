/** The reactions to a message, each with its count. They overlap the bubble's lower edge. */

import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { Reactions } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { selectedState } from '#/ui/controls/selectedState';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/** How far the row overlaps the bubble. */
const REACTION_OVERLAP = 12;

/**
 * The shape that `Object.entries` gives for the reactions record.
 */
type Reaction = [emoji: string, users: UserId[]];

/**
 * An emoji whose last user has withdrawn may remain with an empty list, and it is dropped here.
 * `Bubble` uses the length of the result both to show the row and to reserve room for it, so both
 * must come from the same call.
 */
export const shownReactions = (reactions: Reactions | undefined): Reaction[] =>
  reactions ? Object.entries(reactions).filter(([, users]) => users.length > 0) : [];

export interface ReactionRowProps {
  /**
   * Expected to be filtered by `shownReactions`; a user list that is empty would show as a chip
   * with 0.
   */
  reactions: readonly Reaction[];
  onReact?(emoji: string): void;
}

/**
 * The emoji can serve as keys because they were the keys of a record and can't repeat. For 👍 with
 * the users "me" and "u1", the chip shows 2 and is marked as own.
 */
export function ReactionRow({ reactions, onReact }: ReactionRowProps) {
  return (
    <View style={styles.row}>
      {reactions.map(([emoji, users]) => (
        <ReactionChip
          key={emoji}
          emoji={emoji}
          count={users.length}
          isMine={users.includes('me')}
          onReact={onReact}
        />
      ))}
    </View>
  );
}

interface ReactionChipProps extends Pick<ReactionRowProps, 'onReact'> {
  emoji: string;
  count: number;
  isMine: boolean;
}

/**
 * A press reports just the emoji, whether or not the user has already reacted with it. The chip
 * keeps no state: its count and colours change when new reactions are passed in.
 */
function ReactionChip({ emoji, count, isMine, onReact }: ReactionChipProps) {
  const t = useT();
  const { c } = useTheme();
  const look = isMine
    ? { backgroundColor: c['accent-soft'], borderColor: c.accent }
    : { backgroundColor: c.raised, borderColor: c.divider };
  // Without `onReact` the chip is disabled but still shows its count. The slop makes the 26 high
  // chip 46 high to the touch, and stays at 2 sideways because the neighbours are close.
  return (
    <Tap
      role="button"
      {...selectedState(isMine)}
      aria-label={t('mob.bubble.reactionCount', { emoji, count })}
      disabled={!onReact}
      onPress={() => onReact?.(emoji)}
      hitSlop={{ top: 10, bottom: 10, left: 2, right: 2 }}
      style={[styles.chip, look]}
    >
      <AppText size="small" cap="chrome">
        {emoji}
      </AppText>
      <AppText
        size="caption"
        cap="chrome"
        weight="600"
        tone={isMine ? 'accent' : 'fg-2'}
        style={styles.count}
      >
        {count}
      </AppText>
    </Tap>
  );
}

/**
 * The negative margin pulls the row up over the bubble. `Bubble` adds padding at its lower edge
 * for this, so change the two together.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.xs,
    marginTop: -REACTION_OVERLAP,
    paddingLeft: space.sm,
    paddingRight: 56,
  },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    height: 26,
    paddingHorizontal: space.sm,
    borderWidth: 1,
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
  count: { fontVariant: ['tabular-nums'] },
});
