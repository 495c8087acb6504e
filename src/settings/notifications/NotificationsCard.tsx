/** What push notifications may show. While the app lock is on they show nothing of a message. */
import { useT } from '#/i18n/t';
import { useLockSeconds } from '#/lock/appLock';
import { push } from '#/net/clients';
import { links } from '#/platform/links';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { openNotificationSettings } from '#/ui/links/phoneSettings';
import { Alert } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';

/**
 * The first entry of each pair is the field in the loaded setting, the second its label key. `as
 * const` keeps the field names literal, as `save` accepts only these two.
 */
const FLAGS = [
  ['sender', 'mob.notif.sender'],
  ['content', 'mob.notif.content'],
] as const;

export function NotificationsCard() {
  const t = useT();
  // Only null means no lock; a lock of 0 seconds still counts as one.
  const hasLock = useLockSeconds() !== null;
  const { value: display, set } = useLoad(push.notifShow, []);
  const saving = useAction();

  // Shows the new value before the request and puts the old one back if it fails.
  async function save(flag: 'sender' | 'content', isOn: boolean) {
    // Until the setting is loaded there is no full record to build on. The switches are disabled
    // then too.
    if (!display) return;
    const next = { ...display, [flag]: isOn };
    set(next);
    // A rejection is turned into false, so a refusal and a lost connection take the same way back
    // below.
    if (await push.setNotifShow(next).catch(() => false)) return;
    // `display` is still the record from before the press, since this closure holds the value of
    // its own render.
    set(display);
    Alert.alert(t('mob.rowMenu.failedTitle'), t('mob.notif.failed'));
  }

  return (
    <>
      <Muted>{t('mob.notif.help')}</Muted>
      <RowGroup
        title={t('mob.notif.show')}
        note={t(hasLock ? 'mob.notif.locked' : 'mob.notif.note')}
      >
        {FLAGS.map(([flag, label]) => (
          <SettingSwitchRow
            key={flag}
            label={t(label)}
            value={!hasLock && !!display?.[flag]}
            disabled={hasLock || !display}
            onChange={(isOn) => saving.run(() => save(flag, isOn))}
          />
        ))}
      </RowGroup>
      {links.openSettings && (
        <RowGroup>
          <ListRow icon="gear" title={t('mob.notif.open')} onPress={openNotificationSettings} />
        </RowGroup>
      )}
    </>
  );
}
