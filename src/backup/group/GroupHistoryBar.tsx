/** Below a group's header: offers of earlier history, and the history that this device has taken. */

import { useState } from 'react';
import { StyleSheet } from 'react-native';
import type { GroupHistoryAccess } from '#/backup/types';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { Stack } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { BlockSheet } from './BlockSheet';
import { memberName } from './groupState';
import { useGroupHistory } from './useGroupHistory';

/**
 * Each offer can be taken or declined, and each block already taken opens in a `BlockSheet`.
 * `busy` disables the buttons of all offers and blocks while one action runs, whereas `takingId`
 * changes the label of just the offer being taken.
 */
export function GroupHistoryBar({ chat, access }: { chat: ChatRow; access: GroupHistoryAccess }) {
  const t = useT();
  const { c } = useTheme();
  const history = useGroupHistory(access, chat);
  const { waiting, blocks, busy, takingId, error } = history;
  // Holds the sharer's id and not the block, so the sheet shows the block's current contents after
  // a change.
  const [openFrom, setOpenFrom] = useState<string>();
  // Stands below the hooks, which React needs to run in the same order on every render. An error
  // alone keeps the bar visible: if the last offer fails and is gone from the list, its message
  // can still be read.
  if (waiting.length === 0 && blocks.length === 0 && !error) return null;

  const nameOf = (userId: UserId) => memberName(access, userId);
  // Undefined when nothing is chosen or the chosen block no longer exists, and either way no sheet
  // is shown. `from` is also the list key and the argument of `remove`, so this relies on there
  // being one block per sharer.
  const open = blocks.find(({ from }) => from === openFrom);
  return (
    <>
      <CappedScroll
        style={[styles.bar, { borderColor: c.divider }]}
        contentContainerStyle={styles.content}
      >
        {waiting.map((share) => (
          <Stack key={share.id} gap="sm" style={styles.offer}>
            <AppText size="small">
              {t('shared.historyGroup.waiting', { name: nameOf(share.fromUser), n: share.count })}
            </AppText>
            <ButtonRow>
              <Button
                size="sm"
                label={t(
                  takingId === share.id ? 'shared.historyGroup.taking' : 'shared.historyGroup.take',
                )}
                disabled={busy}
                onPress={() => history.take(share)}
              />
              <Button
                size="sm"
                variant="secondary"
                label={t('shared.historyGroup.decline')}
                disabled={busy}
                onPress={() => history.decline(share)}
              />
            </ButtonRow>
          </Stack>
        ))}
        {blocks.map(({ from, msgs }) => (
          <TextButton
            key={from}
            icon="history"
            label={t('shared.historyGroup.open', { name: nameOf(from), n: msgs.length })}
            disabled={busy}
            onPress={() => setOpenFrom(from)}
          />
        ))}
        <ErrorText style={styles.offer}>{error}</ErrorText>
      </CappedScroll>
      {open && (
        <BlockSheet
          block={open}
          sharerName={nameOf(open.from)}
          onRemove={() => history.remove(open.from)}
          onClose={() => setOpenFrom(undefined)}
        />
      )}
    </>
  );
}

/**
 * Created once when the module loads, so the divider's colour, which depends on the theme, is
 * added during rendering.
 */
const styles = StyleSheet.create({
  bar: { borderTopWidth: StyleSheet.hairlineWidth },
  content: { paddingHorizontal: GUTTER },
  offer: { paddingVertical: space.sm },
});
