/** How the account and this phone are protected. */
import { useT } from '#/i18n/t';
import { loginAlertOn, setLoginAlert } from '#/net/notices/signInAlerts';
import { AppLockCard } from '#/settings/lock/AppLockCard';
import type { PageProps } from '#/settings/types';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useLoad } from '#/ui/state/useLoad';
import { Devices } from './Devices';
import { EraseCard } from './EraseCard';
import { TwoStepCard } from './TwoStepCard';

/**
 * Two-step state is shown only once the account record exists and its read is 'done'; until then,
 * or after a failed read, TwoStepUnknown takes that place and gets all the props, because it needs
 * meRead and readMeAgain. The other cards don't wait for that read.
 */
export function SecurityPage(props: PageProps) {
  const { me, meRead, reveal, onSealHistory } = props;
  return (
    <>
      <AppLockCard />
      {me && meRead === 'done' ? (
        <TwoStepCard isOn={!!me.twoStep} reveal={reveal} />
      ) : (
        <TwoStepUnknown {...props} />
      )}
      <SignInAlertCard />
      <Devices />
      <EraseCard onSeal={onSealHistory} />
    </>
  );
}

/** The stored record may be older than a change on another device, so it doesn't prove "off". */
function TwoStepUnknown({ meRead, readMeAgain }: PageProps) {
  const t = useT();
  return (
    <RowGroup title={t('web.onb.set.sec.twoStep')} help={t('shared.twoStep.warn')}>
      {meRead === 'failed' ? (
        <LoadFailed onRetry={readMeAgain} />
      ) : (
        <EmptyText>{t('mob.common.loading')}</EmptyText>
      )}
    </RowGroup>
  );
}

function SignInAlertCard() {
  const t = useT();
  const { value, set } = useLoad(loginAlertOn, []);
  // The value is undefined as long as the load has given none, and then the whole card stays away,
  // so the switch never shows a guessed position.
  if (value === undefined) return null;
  const title = t('web.onb.set.sec.loginAlert');
  function change(isOn: boolean) {
    // The switch moves at once, before setLoginAlert settles; its promise is deliberately not
    // awaited.
    set(isOn);
    void setLoginAlert(isOn);
  }
  return (
    <RowGroup title={title} help={t('mob.alert.help')}>
      <SettingSwitchRow label={title} value={value} onChange={change} />
    </RowGroup>
  );
}
