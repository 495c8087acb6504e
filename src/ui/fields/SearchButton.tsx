/** The button inside a field that starts a server search. It is filled once the text is valid. */

import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

export interface SearchButtonProps {
  /**
   * Decides the fill and the icon's colour; while false, the button is also disabled.
   */
  canSearch: boolean;
  /** A request is running, so presses are ignored. */
  busy: boolean;
  /**
   * Swaps the icon for a spinner and sets `aria-busy`, but doesn't block presses: that takes
   * `busy`, or `canSearch` being false.
   */
  isSearching: boolean;
  onPress(): void;
}

export function SearchButton({ canSearch, busy, isSearching, onPress }: SearchButtonProps) {
  const t = useT();
  const { c } = useTheme();
  // The fill depends on `canSearch` alone, so with valid text the button keeps its colour while
  // `busy` disables it.
  const isStill = !canSearch || busy;
  return (
    <Tap
      feedback="onFill"
      role="button"
      aria-label={t('mob.contacts.search')}
      aria-disabled={isStill}
      aria-busy={isSearching}
      disabled={isStill}
      hitSlop={4}
      onPress={onPress}
      style={[styles.button, canSearch && { backgroundColor: c.accent }]}
    >
      {isSearching ? (
        <Spinner size={18} color={c['accent-fg']} />
      ) : (
        <Icon name="search" size={20} color={c[canSearch ? 'accent-fg' : 'fg-3']} />
      )}
    </Tap>
  );
}

/**
 * The `hitSlop` of 4 on each side extends the 44 by 40 box to a touch area of 52 by 48.
 */
const styles = StyleSheet.create({
  button: {
    width: 44,
    height: 40,
    marginRight: space.xs,
    borderRadius: radius.sm + 1,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
