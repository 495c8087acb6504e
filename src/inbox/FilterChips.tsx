/** The filters of the chat list, in one strip that scrolls sideways. */

import { ScrollView, StyleSheet } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER } from '#/ui/theme/tokens';
import { type Filter, offeredFilters, unreadCount } from './chatLists';

export interface FilterChipsProps {
  chats: readonly ChatRow[];
  selected: Filter;
  onSelect(filter: Filter): void;
}

export function FilterChips({ chats, selected, onSelect }: FilterChipsProps) {
  const t = useT();
  const unread = unreadCount(chats);
  return (
    <ScrollView
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={styles.chips}
    >
      {offeredFilters(chats, selected).map(({ id, label }) => (
        <Chip
          key={id}
          label={t(label)}
          count={id === 'unread' ? unread : 0}
          isSelected={id === selected}
          onPress={() => onSelect(id)}
        />
      ))}
    </ScrollView>
  );
}

interface ChipProps {
  label: string;
  count: number;
  isSelected: boolean;
  onPress(): void;
}

function Chip({ label, count, isSelected, onPress }: ChipProps) {
  const { c } = useTheme();
  const number = count > 0 ? formatNumber(count) : undefined;
  return (
    <Tap
      role="tab"
      aria-selected={isSelected}
      aria-label={number ? `${label}, ${number}` : label}
      feedback={isSelected ? 'onFill' : 'surface'}
      hitSlop={{ top: 5, bottom: 5 }}
      onPress={onPress}
      style={[styles.chip, { backgroundColor: c[isSelected ? 'fg' : 'surface-2'] }]}
    >
      <AppText size="ui" weight="500" tone={isSelected ? 'surface' : 'fg-2'}>
        {label}
      </AppText>
      {number && (
        <AppText size="meta" weight="600" tone={isSelected ? 'surface' : 'accent'}>
          {number}
        </AppText>
      )}
    </Tap>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 6, paddingHorizontal: GUTTER, paddingBottom: 8 },
  chip: {
    minHeight: 34,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 17,
    overflow: 'hidden',
  },
});
