/** The choice of a chat to send something to. Whoever opened it closes it. */
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions } from 'react-native';
import { useT } from '#/i18n/t';
import { forwardTargets } from '#/model/messages/forwarding';
import { nameHas } from '#/model/people/nameHas';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { TextField } from '#/ui/fields/TextField';
import { useWindowInsets } from '#/ui/frame/WindowInsets';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { SheetBackdrop, SheetPanel, SheetTitle, sheetPanelStyle } from '#/ui/overlays/SheetPanel';
import { Avatar } from '#/ui/pictures/Avatar';
import { useTheme } from '#/ui/theme/theme';

export interface ForwardSheetProps {
  visible: boolean;
  chats: readonly ChatRow[];
  onClose(): void;
  onPick(chat: ChatRow): void;
  title?: string;
  closeLabel?: string;
  /** How many messages go; for the title. */
  count?: number;
}

const TARGET_HEIGHT = 56;
/** Of everything above the list, and the space below it. */
const HEAD_HEIGHT = 150;

export function ForwardSheet(props: ForwardSheetProps) {
  const { visible, chats, onClose, onPick, title, closeLabel, count = 1 } = props;
  const t = useT();
  const { c } = useTheme();
  const { bottom } = useWindowInsets();
  const { height } = useWindowDimensions();
  const [search, setSearch] = useState('');
  useEffect(() => {
    if (visible) setSearch('');
  }, [visible]);
  const targets = forwardTargets(chats);
  const shown = targets.filter(nameHas(search));
  const heading = title ?? t('web.chat.forwardTitle', { count });
  const maxHeight = height * 0.8;
  // The field one types in must not move when fewer chats match.
  const listHeight = Math.min(targets.length * TARGET_HEIGHT, maxHeight - HEAD_HEIGHT);
  const close = closeLabel ?? t('mob.forward.close');
  const searchLabel = t('web.chat.searchChats');
  return (
    <AppModal {...overWindow} aria-label={heading} visible={visible} onRequestClose={onClose}>
      <SheetBackdrop onDismiss={onClose} label={close}>
        <SheetPanel
          onClose={onClose}
          closeLabel={close}
          headerInset={8}
          heading={<SheetTitle inset={10}>{heading}</SheetTitle>}
          style={sheetPanelStyle(c, bottom, maxHeight)}
        >
          <TextField
            value={search}
            onChangeText={setSearch}
            placeholder={searchLabel}
            aria-label={searchLabel}
            style={styles.search}
          />
          <FlatList
            data={shown}
            style={{ minHeight: listHeight }}
            keyExtractor={({ id }) => id}
            keyboardShouldPersistTaps="handled"
            renderItem={({ item }) => <Target chat={item} onPick={onPick} />}
            ListEmptyComponent={
              <AppText tone="fg-2" style={styles.empty}>
                {t(search.trim() ? 'web.chat.noMatchingChats' : 'mob.inbox.empty')}
              </AppText>
            }
          />
        </SheetPanel>
      </SheetBackdrop>
    </AppModal>
  );
}

function Target({ chat, onPick }: { chat: ChatRow; onPick(chat: ChatRow): void }) {
  return (
    <Tap role="button" aria-label={chat.name} onPress={() => onPick(chat)} style={styles.target}>
      <Avatar name={chat.name} hue={chat.hue} photo={chat.photo} size={40} />
      <AppText size="lead" numberOfLines={1} style={styles.name}>
        {chat.name}
      </AppText>
    </Tap>
  );
}

const styles = StyleSheet.create({
  search: { marginHorizontal: 18, marginBottom: 8 },
  target: {
    minHeight: TARGET_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 18,
  },
  name: { flex: 1 },
  empty: { padding: 24, textAlign: 'center' },
});
