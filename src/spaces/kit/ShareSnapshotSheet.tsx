/**
 * Sends a text copy of something in the open space to one chat. Mount it only while it is open, so
 * that every opening starts empty and a late answer can't close a newer one.
 */
import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { createStore, useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import { forwardTargets } from '#/model/messages/forwarding';
import { nameHas } from '#/model/people/nameHas';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { SearchField } from '#/ui/fields/SearchField';
import { Card } from '#/ui/layout/Card';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Stack } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { GUTTER, space } from '#/ui/theme/tokens';
import { useSpaceHost } from './spaceContexts';

/**
 * Stands in when there is no host. It lives outside the component so that useStore gets the same
 * store on each render, not a new one every time.
 */
const NO_CHATS = createStore<readonly ChatRow[]>([]);

/**
 * Tapping a row only marks a chat; nothing is sent until the footer button is pressed. The footer
 * belongs to the sheet and not to the list, so the button and any error stay in view while the
 * chats scroll.
 */
export function ShareSnapshotSheet({ text, onClose }: { text: string; onClose(): void }) {
  const t = useT();
  const host = useSpaceHost();
  const chats = useStore(host?.shareTargets ?? NO_CHATS);
  const [search, setSearch] = useState('');
  // Keeps the whole row rather than its id. The button can then still name the chat, and send to
  // it, after a new search has filtered it out of the list.
  const [picked, setPicked] = useState<ChatRow>();
  const { run, busy, error } = useAction();

  // The toast comes after the await, so it appears only once shareText has resolved. A rejection
  // skips it and passes to `run`, whose error text shows above the button.
  async function send({ id, name }: ChatRow) {
    await host?.shareText(id, text);
    toast(t('mob.space.share.sent', { name }));
  }
  // Does nothing without a pick. The sheet closes through `onDone`, so after a failure it stays
  // open with the pick and the search intact for another try. Rows are disabled while busy, so the
  // marked chat stays the one being sent to.
  const submit = () =>
    picked && run(() => send(picked), { onDone: onClose, errorText: t('mob.space.share.failed') });

  return (
    <Sheet
      list
      height="85%"
      title={t('mob.space.share.title')}
      closeLabel={t('mob.forward.close')}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button
            label={
              picked ? t('mob.space.share.to', { name: picked.name }) : t('mob.space.share.pick')
            }
            disabled={!picked}
            busy={busy}
            onPress={submit}
          />
        </>
      }
    >
      <FlatList
        data={forwardTargets(chats).filter(nameHas(search))}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        // The preview scrolls with the list, so that rows stay reachable above the keyboard.
        ListHeaderComponent={
          <Stack gap="sm">
            <Muted>{t('mob.space.share.snapshot')}</Muted>
            <Card>
              <AppText size="small" numberOfLines={4}>
                {text}
              </AppText>
            </Card>
            <SearchField
              value={search}
              onChange={setSearch}
              placeholder={t('mob.space.share.search')}
            />
          </Stack>
        }
        ListHeaderComponentStyle={styles.header}
        renderItem={({ item }) => (
          <PersonRow
            radio
            person={{ name: item.name, hue: item.hue, photo: item.photo }}
            numberOfLines={2}
            label={item.name}
            checked={item.id === picked?.id}
            disabled={busy}
            onPress={() => setPicked(item)}
          />
        )}
        ListEmptyComponent={<EmptyText>{t('mob.space.share.noMatch')}</EmptyText>}
      />
    </Sheet>
  );
}

/**
 * The gutter is set on the header alone; the rows get no padding from this list.
 */
const styles = StyleSheet.create({
  header: { paddingHorizontal: GUTTER, paddingBottom: space.sm },
});
