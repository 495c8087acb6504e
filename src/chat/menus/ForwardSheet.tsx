/** Picks the chat to send something to. The caller closes the sheet. */

import { useEffect, useState } from 'react';
import { FlatList } from 'react-native';
import { useT } from '#/i18n/t';
import { forwardTargets } from '#/model/messages/forwarding';
import { nameHas } from '#/model/people/nameHas';
import type { ChatRow } from '#/model/records';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { OfflineNotice, type SyncState } from '#/ui/feedback/OfflineNotice';
import { SearchField } from '#/ui/fields/SearchField';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Sheet } from '#/ui/overlays/Sheet';

export interface ForwardSheetProps {
  visible: boolean;
  chats: readonly ChatRow[];
  /** Set until the server has told the chats. An empty list then says why it is empty. */
  sync?: SyncState;
  onClose(): void;
  onPick(chat: ChatRow): void;
  title?: string;
  closeLabel?: string;
  /** The number of messages, for the title. */
  count?: number;
}

const TARGET_HEIGHT = 56;
const MAX_ROWS = 9;

export function ForwardSheet(props: ForwardSheetProps) {
  const { visible, chats, sync, onClose, onPick, title, closeLabel, count = 1 } = props;
  const t = useT();
  const [search, setSearch] = useState('');
  useEffect(() => {
    if (visible) setSearch('');
  }, [visible]);
  const targets = forwardTargets(chats);
  const shown = targets.filter(nameHas(search));
  return (
    <Sheet
      list
      visible={visible}
      title={title ?? t('web.chat.forwardTitle', { count })}
      closeLabel={closeLabel ?? t('mob.forward.close')}
      onClose={onClose}
      toolbar={
        <SearchField value={search} onChange={setSearch} placeholder={t('web.chat.searchChats')} />
      }
    >
      <FlatList
        data={shown}
        // Sized for all targets, so that the search field doesn't move when fewer match.
        style={{ height: Math.min(Math.max(targets.length, 2), MAX_ROWS) * TARGET_HEIGHT }}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        renderItem={({ item }) => (
          <PersonRow
            person={{ name: item.name, hue: item.hue, photo: item.photo }}
            label={item.name}
            onPress={() => onPick(item)}
          />
        )}
        ListEmptyComponent={
          targets.length === 0 && sync ? (
            <NotLoaded sync={sync} />
          ) : (
            <EmptyText>
              {t(search.trim() ? 'web.chat.noMatchingChats' : 'mob.inbox.empty')}
            </EmptyText>
          )
        }
      />
    </Sheet>
  );
}

const NotLoaded = ({ sync }: { sync: SyncState }) =>
  sync === 'first' ? <Loading /> : <OfflineNotice state={sync} />;
