/** How the account and this phone are protected. */
import { useT } from '#/i18n/t';
import { loginAlertOn, setLoginAlert } from '#/net/notices/signInAlerts';
import { AppLockCard } from '#/settings/lock/AppLockCard';
import type { PageProps } from '#/settings/types';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useLoad } from '#/ui/state/useLoad';
import { Devices } from './Devices';
import { EraseCard } from './EraseCard';
import { TwoStepCard } from './TwoStepCard';

export function SecurityPage({ me, reveal, onSealHistory }: PageProps) {
  return (
    <>
      <AppLockCard />
      {me && <TwoStepCard isOn={!!me.twoStep} reveal={reveal} />}
      <SignInAlertCard />
      <Devices />
      <EraseCard onSeal={onSealHistory} />
    </>
  );
}

function SignInAlertCard() {
  const t = useT();
  const { value, set } = useLoad(loginAlertOn, []);
  if (value === undefined) return null;
  const title = t('web.onb.set.sec.loginAlert');
  function change(isOn: boolean) {
    set(isOn);
    void setLoginAlert(isOn);
  }
  return (
    <RowGroup title={title} help={t('mob.alert.help')}>
      <SettingSwitchRow label={title} value={value} onChange={change} />
    </RowGroup>
  );
}
