/** Picks a person or a group for a voice or a video call. */
import { useMemo, useState } from 'react';
import { FlatList } from 'react-native';
import { callableChats, callPickerRows, callPickerStart } from '#/calls/rules/callLogRows';
import type { StartCall } from '#/calls/types';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { IconButton } from '#/ui/controls/IconButton';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { SearchField } from '#/ui/fields/SearchField';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { useTheme } from '#/ui/theme/theme';

export interface NewCallSheetProps {
  chats: readonly ChatRow[];
  onCall: StartCall;
  onClose(): void;
}

/**
 * Blocked chats that are among the rows stay visible, with the reason as their subtitle and both
 * buttons disabled. Taps are persisted as "handled", so a call button works at the first tap while
 * the search keyboard is open.
 */
export function NewCallSheet({ chats, onCall, onClose }: NewCallSheetProps) {
  const t = useT();
  const { c } = useTheme();
  const locale = useLocale();
  const [query, setQuery] = useState('');
  const rows = useMemo(() => callPickerRows(chats, query, locale), [chats, query, locale]);
  // Asks whether anyone can be called at all, whatever the query: with three callable chats and a
  // search that finds none the text is "no match", and with no callable chat it is "empty".
  const emptyText = callableChats(chats).length
    ? 'mob.calls.newCallNoMatch'
    : 'mob.calls.newCallEmpty';

  const callButton = (chat: ChatRow, video: boolean) => (
    <IconButton
      icon={video ? 'video' : 'phone'}
      color={c.accent}
      label={t(video ? 'mob.calls.videoWith' : 'mob.calls.voiceWith', { name: chat.name })}
      disabled={chat.blocked}
      onPress={() => {
        // This closure holds the chat and the video flag, so closing the sheet first loses nothing
        // that the call needs.
        onClose();
        // The flag goes along with the mode, because without it StartCall takes every mode but
        // "voice" as a video call.
        onCall(chat.id, callPickerStart(chat, video).mode, video);
      }}
    />
  );
  return (
    <Sheet
      list
      title={t('mob.calls.newCall')}
      height="75%"
      closeLabel={t('shared.ui.close')}
      onClose={onClose}
      toolbar={
        <SearchField value={query} onChange={setQuery} placeholder={t('mob.calls.newCallSearch')} />
      }
    >
      <FlatList
        data={rows}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        ListEmptyComponent={<EmptyText>{t(emptyText)}</EmptyText>}
        renderItem={({ item }) => (
          <PersonRow
            person={{ name: item.name, hue: item.hue, photo: item.photo }}
            subtitle={item.blocked ? t('shared.block.callRefused') : undefined}
            actions={
              <>
                {callButton(item, false)}
                {callButton(item, true)}
              </>
            }
          />
        )}
      />
    </Sheet>
  );
}
