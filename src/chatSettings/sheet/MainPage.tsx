/** The blocks of the settings sheet, in their order for each kind of chat. */
import { toggleBlock } from '#/chatSettings/blocking';
import { Description } from '#/chatSettings/details/Description';
import { NameAndPhoto } from '#/chatSettings/details/NameAndPhoto';
import { ProfileHeader } from '#/chatSettings/details/ProfileHeader';
import { ChannelPeople } from '#/chatSettings/members/ChannelPeople';
import { PrivacyBlock } from '#/chatSettings/privacy/PrivacyBlock';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow } from '#/model/records';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import type { IconName } from '#/ui/controls/Icon';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Section } from '#/ui/layout/Section';
import type { SettingsView } from './settingsState';

interface Props {
  view: SettingsView;
}

/**
 * Private chats show the username as it is stored. For a group, `n` is one more than the listed
 * ids, so four ids read as 5. `Links` computes its count the same way, and both must change
 * together. This is a plain function, so it uses the imported `t` and not the `useT` hook.
 */
function subtitleOf({ type, username, memberIds }: ChatRow) {
  if (type === 'private') return username;
  return type === 'channel'
    ? t('mob.sheet.subChannel')
    : t('mob.sheet.subGroup', { n: 1 + memberIds.length });
}

export function MainPage({ view }: Props) {
  const { chat, settings, closeThen } = view;
  // `onZoom` is optional. The `&&` below passes undefined on when it is missing, since wrapping it
  // regardless would hand the header a step that has nothing to call.
  const { onZoom } = settings;
  const isDirect = chat.type === 'private';
  return (
    <>
      <ProfileHeader chat={chat} sub={subtitleOf(chat)} onZoom={onZoom && closeThen(onZoom)} />
      {isDirect ? <PersonCard chat={chat} /> : <NameAndPhoto view={view} />}
      <Links view={view} />
      {!isDirect && <Description view={view} />}
      {chat.type === 'channel' && <ChannelPeople view={view} />}
      <Notifications view={view} />
      <PrivacyBlock view={view} />
      <Developer view={view} />
      {isDirect ? <PersonActions view={view} /> : <DangerZone view={view} />}
    </>
  );
}

function PersonCard({ chat: { username, bio } }: { chat: ChatRow }) {
  // Without this an empty card would show. The `!!` below turns an empty string into false,
  // because React Native doesn't accept a bare string outside a text element.
  if (!username && !bio) return null;
  return (
    <Card>
      {!!username && (
        <AppText selectable tone="accent" weight="600">
          {username}
        </AppText>
      )}
      {!!bio && (
        <AppText selectable cap="none">
          {bio}
        </AppText>
      )}
    </Card>
  );
}

function Links({ view: { chat, settings, closeThen, update } }: Props) {
  const t = useT();
  const { members, onGallery } = settings;
  // An invite handler alone is not enough: the row needs admin rights too. Members and gallery
  // depend on their handlers alone.
  const onInvite = settings.isAdmin ? settings.onInvite : undefined;
  // Must test the filtered `onInvite`, not the one in `settings`. Otherwise someone who isn't an
  // admin, with no other link, would get an empty group.
  if (!onInvite && !members && !onGallery) return null;
  const count = 1 + chat.memberIds.length;
  return (
    <RowGroup>
      {onInvite && (
        <ListRow
          icon="link"
          title={t(
            chat.type === 'channel' ? 'shared.channel.inviteTitle' : 'shared.invite.groupTitle',
          )}
          onPress={closeThen(onInvite)}
        />
      )}
      {members && (
        <ListRow
          icon="people"
          title={t('mob.group.membersSettings')}
          value={String(count)}
          label={`${t('mob.group.membersSettings')} · ${count}`}
          onPress={() => update({ page: 'members' })}
        />
      )}
      {onGallery && (
        <ListRow icon="image" title={t('shared.gallery.title')} onPress={closeThen(onGallery)} />
      )}
    </RowGroup>
  );
}

/**
 * The switch is fed from the chat row, with no copy kept here. A failed `onMute` ends in the alert
 * of `run`, which then resolves to false and doesn't throw.
 */
function Notifications({ view: { chat, settings, busy, run } }: Props) {
  const t = useT();
  return (
    <Card flush>
      <SettingSwitchRow
        label={t('mob.sheet.notifMute')}
        help={chat.type === 'channel' ? undefined : t('mob.sheet.callsRing')}
        value={!!chat.muted}
        disabled={busy}
        onChange={(muted) => run(() => settings.onMute(muted))}
      />
    </Card>
  );
}

function Developer({ view: { settings, state, update, closeThen } }: Props) {
  const t = useT();
  // Comes after `useT`, since React needs the same hooks to run on each render. Whether the
  // section is open is kept in the sheet's store, so it outlasts this component.
  if (!settings.isAdmin || !settings.onIntegrations) return null;
  return (
    <Section
      icon="code"
      title={t('shared.developer.title')}
      open={state.isDeveloperOpen}
      onToggle={(isDeveloperOpen) => update({ isDeveloperOpen })}
    >
      <Button
        variant="secondary"
        label={t('shared.hook.menu')}
        onPress={closeThen(settings.onIntegrations)}
      />
    </Section>
  );
}

/** Nothing without a step. */
const dangerRow = (view: SettingsView, icon: IconName, key: TextKey, step?: () => void) =>
  step && (
    <ListRow key={key} tone="danger" icon={icon} title={t(key)} onPress={view.closeThen(step)} />
  );

/**
 * The rows end in different ways. Saving a contact is called directly and leaves the sheet open,
 * blocking goes through `run` and keeps the sheet busy, and the two rows from `dangerRow` close
 * the sheet before their step.
 */
function PersonActions({ view }: Props) {
  const t = useT();
  const { chat, settings, busy, run } = view;
  const { onSaveContact, onBlock, onReport, onClear } = settings;
  // Lists the handlers of the rows below. A new row needs its handler here as well, or it stays
  // hidden when it is the only one.
  if (!onSaveContact && !onBlock && !onReport && !onClear) return null;
  return (
    <RowGroup>
      {onSaveContact && (
        <ListRow
          tone="accent"
          icon="contact"
          title={t('mob.contacts.saveToPhone')}
          onPress={onSaveContact}
        />
      )}
      {onBlock && (
        <ListRow
          icon="block"
          tone={chat.blocked ? 'accent' : 'danger'}
          title={t(chat.blocked ? 'shared.block.undo' : 'shared.block.action')}
          disabled={busy}
          onPress={() => run(() => toggleBlock(view))}
        />
      )}
      {dangerRow(view, 'alert', 'shared.report.action', onReport)}
      {dangerRow(view, 'trash', 'shared.clear.menu', onClear)}
    </RowGroup>
  );
}

function DangerZone({ view }: Props) {
  const t = useT();
  const { onClear, onLeave, onDeleteGroup } = view.settings;
  if (!onClear && !onLeave && !onDeleteGroup) return null;
  const isChannel = view.chat.type === 'channel';
  // These keys serve as both the title and the React key of their rows in `dangerRow`, so they
  // have to differ within the group.
  const leave = isChannel ? 'web.chat.leaveChannel' : 'shared.rowMenu.leaveGroup';
  const remove = isChannel ? 'shared.channel.deleteBtn' : 'shared.group.deleteBtn';
  return (
    <RowGroup danger title={t('web.onb.set.priv.danger')}>
      {dangerRow(view, 'closeCircle', 'shared.clear.menu', onClear)}
      {dangerRow(view, 'logout', leave, onLeave)}
      {dangerRow(view, 'trash', remove, onDeleteGroup)}
    </RowGroup>
  );
}
