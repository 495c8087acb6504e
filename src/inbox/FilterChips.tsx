/** The filters of the chat list, in one strip that scrolls sideways. */

import { useMemo } from 'react';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { type Filter, offeredFilters, unreadCount } from './chatLists';

export interface FilterChipsProps {
  /**
   * Both the unread count and the choice of filters are worked out from these rows.
   */
  chats: readonly ChatRow[];
  spacesOnly?: boolean;
  hasStars: boolean;
  selected: Filter;
  onSelect(filter: Filter): void;
}

/**
 * Keeps no selection of its own: a press only reports the filter's id, and the highlight moves
 * once the parent passes it back as `selected`.
 */
export function FilterChips({ chats, spacesOnly, hasStars, selected, onSelect }: FilterChipsProps) {
  const t = useT();
  // Counted again only when `chats` is a new array, not when another filter is selected. A count
  // of 0 leaves the chip without a number.
  const unread = useMemo(() => unreadCount(chats), [chats]);
  return (
    <ChipRow scroll role="tablist">
      {offeredFilters(chats, selected, { spacesOnly, hasStars }).map(({ id, label }) => (
        <Chip
          key={id}
          role="tab"
          label={t(label)}
          count={id === 'unread' && unread > 0 ? formatNumber(unread) : undefined}
          on={id === selected}
          onPress={() => onSelect(id)}
        />
      ))}
    </ChipRow>
  );
}
