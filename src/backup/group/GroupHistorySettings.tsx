/** In a group's settings: the admins' switch that allows sharing history, and the way to share it. */
import { useState } from 'react';
import type { GroupHistoryAccess } from '#/backup/types';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import type { ChatRow } from '#/model/records';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { Divider, Stack } from '#/ui/layout/stacks';
import { useAction } from '#/ui/state/useAction';
import { ShareSheet } from './ShareSheet';

interface Props {
  chat: ChatRow;
  access?: GroupHistoryAccess;
  /**
   * The promise lets `useAction` keep the switch disabled until the change has finished, and show
   * an error if it fails.
   */
  onSwitch(on: boolean): Promise<void>;
}

export function GroupHistorySettings({ chat, access, onSwitch }: Props) {
  const t = useT();
  const save = useAction();
  const [isSharing, setSharing] = useState(false);
  // The user's own entry in `admins` is 'me'. In a frozen chat nobody counts as an admin here, so
  // the switch is hidden.
  const isAdmin = !!chat.admins?.includes('me') && !chat.frozen;
  const protectsContent = isProtected(chat);
  // Protection outweighs the switch. If `historyShare` is on in a protected group, an admin sees
  // the switch on but disabled, with a help text that gives the reason, and nobody gets the row
  // for sharing.
  const canShare = !!chat.historyShare && !!access && !protectsContent;
  // A member who isn't an admin sees this section only while sharing is possible.
  if (!isAdmin && !canShare) return null;

  const help = protectsContent
    ? 'shared.historyGroup.switchProtected'
    : 'shared.historyGroup.switchHelp';
  // The sheet depends on `canShare` as well as on `isSharing`, so it disappears if sharing is
  // switched off or the group becomes protected while it is open.
  return (
    <Stack>
      <Divider />
      {isAdmin && (
        <>
          <SettingSwitchRow
            label={t('shared.historyGroup.switch')}
            value={!!chat.historyShare}
            disabled={save.busy || protectsContent}
            onChange={(on) => save.run(() => onSwitch(on))}
          />
          <Muted>{t(help)}</Muted>
          <ErrorText>{save.error}</ErrorText>
        </>
      )}
      {canShare && (
        <ListRow
          chevron
          icon="history"
          title={t('shared.historyGroup.share')}
          onPress={() => setSharing(true)}
        />
      )}
      {canShare && isSharing && (
        <ShareSheet access={access} chatId={chat.id} onClose={() => setSharing(false)} />
      )}
    </Stack>
  );
}
