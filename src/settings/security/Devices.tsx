/** The devices that are signed in to the account, and signing the others out. */
import { formatDateTime } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { auth } from '#/net/clients';
import type { DeviceSession } from '#/net/types';
import { isNotFound } from '#/settings/refusalText';
import { TextButton } from '#/ui/controls/TextButton';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { useLoad } from '#/ui/state/useLoad';

/**
 * An empty name gets the substitute text too, not just a missing one.
 */
const nameOf = ({ device }: DeviceSession) => device || t('shared.devices.unnamed');

/**
 * This device is described as the current one, whatever its last activity. Another device without
 * a `lastActive` gets no second line.
 */
function detailOf({ current, lastActive }: DeviceSession): string | undefined {
  if (current) return t('shared.devices.current');
  const when = lastActive && formatDateTime(new Date(lastActive), { year: true });
  return when && t('shared.devices.lastActive', { when });
}

const alertFailed = () =>
  Alert.alert(t('mob.settings.deviceSignOutFailedTitle'), t('shared.devices.failed'));

export function Devices() {
  // `reload` is awaited after signing a device out, so the list comes from the server and isn't
  // edited here.
  const { value: devices, failed, reload: loadDevices } = useLoad(auth.sessions, []);
  const signOut = t('shared.devices.signOut');
  const signOutOthers = t('shared.devices.signOutOthers');
  const confirm = (title: string, question: string) =>
    confirmAsk(title, question, signOut, { destructive: true });

  async function revoke(session: DeviceSession) {
    const question = t('shared.devices.confirmOne', { device: nameOf(session) });
    if (!(await confirm(signOut, question))) return;
    // A session the server no longer knows is already signed out, so a 404 stays silent and other
    // errors show the alert. The catch also lets the code go on to the reload, which then shows
    // what is really left.
    await auth.revokeSession(session.id).catch((error) => isNotFound(error) || alertFailed());
    await loadDevices();
  }
  async function revokeOthers() {
    if (!(await confirm(signOutOthers, t('shared.devices.confirmOthers')))) return;
    // Here every failure is reported, since no single session is named that could be gone already.
    await auth.revokeOtherSessions().catch(alertFailed);
    await loadDevices();
  }

  const title = t('shared.devices.title');
  // A failed load shows its error only while there is no list to display.
  if (!devices) {
    return (
      <RowGroup title={title}>
        {failed ? (
          <LoadFailed onRetry={loadDevices} />
        ) : (
          <EmptyText>{t('mob.common.loading')}</EmptyText>
        )}
      </RowGroup>
    );
  }
  // Must come before the `every` below, which is true for an empty array and would claim that
  // there are no other devices.
  if (devices.length === 0) return null;
  // The row for signing out all others needs more than two devices. With this one and one other,
  // that device's own button does the same; with three, the row saves a step. If the list holds
  // only the current device, a text says there are no others.
  return (
    <RowGroup title={title} note={t('shared.devices.footer')}>
      {devices.map((session) => (
        <DeviceRow key={session.id} session={session} onSignOut={() => revoke(session)} />
      ))}
      {devices.length > 2 && (
        <ListRow icon="logout" tone="danger" title={signOutOthers} onPress={revokeOthers} />
      )}
      {devices.every(({ current }) => current) && <EmptyText>{t('shared.devices.none')}</EmptyText>}
    </RowGroup>
  );
}

/**
 * The current device gets no button here, because the menu has its own sign-out. The accessibility
 * label adds the device name, as the visible label is the same on each row.
 */
function DeviceRow({ session, onSignOut }: { session: DeviceSession; onSignOut(): void }) {
  const label = t('shared.devices.signOut');
  return (
    <ListRow
      icon={session.current ? 'mobile' : 'devices'}
      title={nameOf(session)}
      subtitle={detailOf(session)}
      actions={
        !session.current && (
          <TextButton
            tone="danger"
            label={label}
            accessibilityLabel={`${label}: ${nameOf(session)}`}
            onPress={onSignOut}
          />
        )
      }
    />
  );
}
