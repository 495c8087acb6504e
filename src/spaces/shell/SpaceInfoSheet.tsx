/** What a space is, what the user may do in it, how it is stored, and the groups it is linked to. */
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import type { ChatId } from '#/base/ids';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow } from '#/model/records';
import type { SpaceLink } from '#/net/records';
import { canManageSpaceMembers, canWriteSpace } from '#/spaces/core/members/roles';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Detail, Heading, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Row } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { space } from '#/ui/theme/tokens';
import { modulesKey } from './moduleSheets';
import { viewerKey } from './SpaceHeader';

/**
 * Shows the facts about one space and passes each choice on through a callback; it changes nothing
 * itself. One column holds the space's identity and the ways to other sheets, the other holds the
 * storage notice and the linked groups. The columns stand side by side when the window is wider
 * than it is high, and below each other otherwise. The user's role decides the permission text and
 * which ways are offered, while each link says for itself whether it can be undone.
 */
export interface SpaceInfoSheetProps {
  chat: ChatRow;
  links: readonly SpaceLink[];
  /** Replaces this sheet with another. */
  onOpen(sheet: 'members' | 'link' | 'rename' | 'modules'): void;
  /**
   * Gets the name as shown in the row, which is the general one for a group without a title, so
   * that a question about it can use the same words.
   */
  onUnlink(groupId: ChatId, title: string): void;
  onClose(): void;
}

export function SpaceInfoSheet(props: SpaceInfoSheetProps) {
  const t = useT();
  const { width, height } = useWindowDimensions();
  const isLandscape = width > height;
  // Only side by side do the columns share the width equally, through flex: 1. Below each other,
  // each is as high as its content.
  const column = [styles.column, isLandscape && styles.fill];
  return (
    <Sheet
      title={t('mob.space.info.title')}
      closeLabel={t('mob.space.info.close')}
      onClose={props.onClose}
    >
      <View style={[styles.columns, isLandscape && styles.sideBySide]}>
        <View style={column}>
          <About chat={props.chat} />
          <Ways {...props} />
        </View>
        <View style={column}>
          <Notice tone="neutral" icon="unlock">
            {`${t('mob.space.info.honest')}\n${t('mob.space.info.noDelete')}`}
          </Notice>
          {props.links.length > 0 && <LinkedGroups {...props} />}
        </View>
      </View>
    </Sheet>
  );
}

/**
 * The order matters: the right to manage is asked first, because a manager who can also write
 * would otherwise get the weaker text. Whoever can do neither gets the reader's text, which
 * viewerKey adapts to the type: a form gives "mob.space.info.canRead.form".
 */
function permissionKey(chat: ChatRow): TextKey {
  if (canManageSpaceMembers(chat.role)) return 'mob.space.info.canWriteManage';
  if (canWriteSpace(chat.role)) return 'mob.space.info.canWrite';
  return viewerKey('mob.space.info.canRead', chat);
}

function About({ chat }: { chat: ChatRow }) {
  const t = useT();
  // A row without a type is shown as notes. The default applies to the avatar and the kind only,
  // since permissionKey gets the row as it is.
  const { name, hue, role, spaceType = 'notes' } = chat;
  return (
    <>
      <Row>
        <SpaceAvatar type={spaceType} hue={hue} size={56} />
        <AppText size="title" weight="600" style={styles.fill}>
          {name}
        </AppText>
      </Row>
      <Row gap="xl" wrap>
        <Detail label={t('mob.space.info.kind')} value={t(`mob.space.new.type.${spaceType}`)} />
        {role && <Detail label={t('mob.space.info.role')} value={t(`shared.space.role.${role}`)} />}
      </Row>
      <Muted>{t(permissionKey(chat))}</Muted>
    </>
  );
}

/**
 * Members and modules are open to every role. Linking and renaming appear only for those who may
 * manage members. The member count adds one to memberIds, as the header does, so the two agree.
 */
function Ways({ chat, onOpen }: SpaceInfoSheetProps) {
  const t = useT();
  const canManage = canManageSpaceMembers(chat.role);
  return (
    <RowGroup>
      <ListRow
        icon="people"
        title={t('mob.space.members.title')}
        value={formatNumber(chat.memberIds.length + 1)}
        onPress={() => onOpen('members')}
      />
      <ListRow icon="grid" title={t(modulesKey(chat))} onPress={() => onOpen('modules')} />
      {canManage && (
        <ListRow icon="link" title={t('mob.space.links.toGroup')} onPress={() => onOpen('link')} />
      )}
      {canManage && (
        <ListRow icon="edit" title={t('mob.space.rename')} onPress={() => onOpen('rename')} />
      )}
    </RowGroup>
  );
}

function LinkedGroups({ links, onUnlink }: SpaceInfoSheetProps) {
  const t = useT();
  return (
    <View>
      <Heading size="small">{t('shared.space.link.groups')}</Heading>
      {links.map(({ groupId, title, memberRole, canUnlink }, index) => {
        // An empty title falls back as well as a missing one. The same name serves the row, the
        // button's hint and onUnlink.
        const name = title || t('shared.space.link.otherGroup');
        // The button needs both the permission and an id, since the id is what onUnlink passes on.
        // The !! turns an empty id into false, so the row never gets an empty string as its
        // action.
        const unlink = canUnlink && !!groupId && (
          <Button
            size="sm"
            variant="danger-ghost"
            label={t('shared.space.link.unlink')}
            hint={t('shared.space.link.unlinkNamed', { name })}
            onPress={() => onUnlink(groupId, name)}
          />
        );
        return (
          <ListRow
            // The server hides the id of a group that the user is not in.
            key={groupId || index}
            title={name}
            subtitle={t(`shared.space.link.members.${memberRole}`)}
            actions={unlink}
          />
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { gap: space.lg },
  sideBySide: { flexDirection: 'row' },
  column: { gap: space.md },
  fill: { flex: 1 },
});
