/** The folding block with a chat's encryption, storage, auto-delete and content protection. */
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import { t, useT } from '#/i18n/t';
import {
  followGeneralRetentionLabel,
  retentionDirectHelp,
  retentionGroupAdminHelp,
  retentionGroupMemberHelp,
  retentionNote,
  storageChatHelp,
} from '#/model/chats/chatSettingTexts';
import { protectView } from '#/model/chats/protection';
import { retentionOptions } from '#/model/chats/retention';
import type { StorageChoice } from '#/model/records';
import { OptionList } from '#/ui/choices/OptionList';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Muted } from '#/ui/controls/texts';
import { Section } from '#/ui/layout/Section';
import { Encryption } from './Encryption';
import { changeRetention, changeStorage } from './privacyChanges';
import { Topic } from './Topic';

interface Props {
  view: SettingsView;
}

/**
 * Decides which topics a chat gets. Encryption needs its handlers in settings, storage is left out
 * for channels, and Protection hides itself if it can't be saved. Auto-delete is there for every
 * type of chat, though not everyone may change it.
 */
export function PrivacyBlock({ view }: Props) {
  const t = useT();
  const { chat, settings, state, update } = view;
  const isChannel = chat.type === 'channel';
  return (
    <Section
      icon="shield"
      title={t('web.chat.privacySecurity')}
      summary={isChannel ? undefined : t('web.chat.privacySecurityDesc')}
      open={state.isPrivacyOpen}
      onToggle={(isPrivacyOpen) => update({ isPrivacyOpen })}
    >
      {settings.e2ee && <Encryption view={view} e2ee={settings.e2ee} />}
      {!isChannel && <Storage view={view} />}
      <AutoDelete view={view} />
      <Protection view={view} />
      {settings.groupHistory}
    </Section>
  );
}

/**
 * Names a storage place, for the two fixed options and inside the "follow general" label. With a
 * general choice of "device", that label therefore contains the same words as the device option.
 */
const storageLabel = (choice: StorageChoice) =>
  t(choice === 'device' ? 'mob.sheet.storeDevice' : 'mob.settings.storeServer');

/**
 * A null override means that the chat follows the general setting, so null is a real option here
 * and not an empty state. The choice goes to changeStorage, which may ask first.
 */
function Storage({ view }: Props) {
  const t = useT();
  const { chat, settings, busy } = view;
  const title = t('mob.sheet.storage');
  return (
    <Topic title={title} help={storageChatHelp(chat.type === 'group')}>
      <OptionList<StorageChoice | null>
        label={title}
        options={[
          {
            value: null,
            label: t('mob.sheet.followGeneralWith', { value: storageLabel(settings.general) }),
          },
          { value: 'device', label: storageLabel('device') },
          { value: 'server', label: storageLabel('server') },
        ]}
        value={chat.storageOverride}
        disabled={busy}
        onChange={(choice) => changeStorage(view, choice)}
      />
    </Topic>
  );
}

/**
 * The last line is for groups, where the text depends on whether the user may change the period.
 */
function retentionHelp({ chat, settings }: SettingsView) {
  if (chat.type === 'private') return retentionDirectHelp();
  if (chat.type === 'channel') return t('shared.channel.retentionHelp');
  return settings.isAdmin ? retentionGroupAdminHelp() : retentionGroupMemberHelp();
}

/**
 * In a direct chat the user picks their own period, or null to follow the general one. Groups and
 * channels have a single period for everybody: the list shows the one in effect, has no "follow
 * general" option, and is disabled for those who aren't admins.
 */
function AutoDelete({ view }: Props) {
  const t = useT();
  const { chat, settings, busy } = view;
  const isDirect = chat.type === 'private';
  const title = t('mob.sheet.autoDelete');
  const periods = retentionOptions();
  const general = {
    value: null,
    label: followGeneralRetentionLabel(chat, settings.generalRetention),
  };
  // Text for the accent line, which appears in a direct chat when the period in effect differs
  // from the user's own. With 30 days of one's own and 7 in effect, it looks up the label for 7
  // days. A period that isn't among the options gives an empty label.
  const inEffect = periods.find(({ value }) => value === chat.effRetention)?.label ?? '';
  return (
    <Topic title={title} help={retentionHelp(view)}>
      <OptionList<number | null>
        label={title}
        options={isDirect ? [general, ...periods] : periods}
        value={isDirect ? chat.retention : chat.effRetention}
        disabled={busy || !(isDirect || settings.isAdmin)}
        onChange={(seconds) => changeRetention(view, seconds)}
      />
      {isDirect && chat.effRetention !== chat.ownRetention && (
        <Muted tone="accent">{t('mob.sheet.effective', { value: inEffect })}</Muted>
      )}
      <Muted>{retentionNote()}</Muted>
    </Topic>
  );
}

/**
 * In a direct chat the switch shows the user's own choice, and byOther adds a line about the other
 * side. In groups and channels it shows the state in effect.
 */
function Protection({ view: { chat, settings, busy, run } }: Props) {
  const t = useT();
  const { onProtect, isAdmin } = settings;
  // Must stay below useT: hooks have to run in every render, including those that show nothing.
  if (!onProtect) return null;
  const { on, effective, byOther, canSet } = protectView(chat, isAdmin);
  const isDirect = chat.type === 'private';
  // Used only when the chat isn't direct.
  const groupHelp = canSet ? 'shared.protect.groupAdminHelp' : 'shared.protect.groupMemberHelp';
  return (
    <Topic title={t('shared.protect.title')} help={t('shared.protect.help')}>
      <SettingSwitchRow
        label={t('shared.protect.title')}
        value={isDirect ? on : effective}
        disabled={busy || !canSet}
        onChange={(next) => run(() => onProtect(next))}
      />
      <Muted>{t(isDirect ? 'shared.protect.directHelp' : groupHelp)}</Muted>
      {byOther && <Muted tone="accent">{t('shared.protect.byOther')}</Muted>}
    </Topic>
  );
}
