/** Turns the app lock on or off, sets its time-out and changes the PIN. */
import { useState } from 'react';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { appPinSet, lockAvailable, setAppLock, useLockSeconds, verifyDevice } from '#/lock/appLock';
import { push } from '#/net/clients';
import { OptionList } from '#/ui/choices/OptionList';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { useLoad } from '#/ui/state/useLoad';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { type PinTask, PinTaskSheet } from './PinTaskSheet';

/** Seconds; null turns the lock off. */
type Timeout = number | null;

const TIMEOUTS: readonly [Timeout, TextKey][] = [
  [null, 'mob.lock.off'],
  [0, 'mob.lock.immediately'],
  [60, 'mob.lock.after1'],
  [300, 'mob.lock.after5'],
];

/**
 * Reached only while the lock is on. The time-out stays as it is, since onPassed just shows a
 * toast.
 */
const CHANGE_PIN: PinTask = {
  check: true,
  choose: true,
  keepsLock: true,
  onPassed: () => toast(t('mob.pin.changed')),
};

/**
 * Also serves as a catch handler in choose, which relies on it giving undefined.
 */
const alertFailed = () => Alert.alert(t('mob.lock.failed'));

async function apply(wanted: Timeout) {
  // Push is refreshed only after the setting is stored, so a failed change leaves it alone.
  if (!(await setAppLock(wanted))) return alertFailed();
  // Notifications show no sender or text while the lock is on. The next start registers again too.
  void push.refreshPush();
}

export function AppLockCard() {
  const seconds = useLockSeconds();
  // Counts as present until the answer arrives, so the options don't start out disabled.
  const { value: hasScreenLock = true, reload } = useLoad(lockAvailable, []);
  // The card sends the user to the phone's settings to set one.
  useRetryOnResume(hasScreenLock ? undefined : reload);
  const [task, setTask] = useState<PinTask>();
  // Compared with null because 0 is a valid time-out that locks immediately.
  const isOn = seconds !== null;
  // A lock that is already on stays editable without a screen lock, so it can still be turned off.
  const isUnavailable = !hasScreenLock && !isOn;

  // Going from 60 to 300 with a stored PIN opens the sheet for the current PIN, and then
  // apply(300) runs. Going from off to 60 asks for a new PIN first.
  async function choose(wanted: Timeout) {
    if (wanted === seconds) return;
    const hasPin = await appPinSet().catch(alertFailed);
    // Undefined means that the read failed and the alert has been shown. False means that no PIN
    // is stored.
    if (hasPin === undefined) return;
    const change = { keepsLock: wanted !== null, onPassed: () => apply(wanted) };
    if (isOn && hasPin) return setTask({ ...change, check: true, choose: false });
    // The lock is on but has no PIN, so the device check takes the place of the current PIN.
    if (isOn && !(await verifyDevice())) return;
    if (wanted === null) await apply(null);
    else setTask({ ...change, check: false, choose: true });
  }

  const title = t('web.onb.set.sec.appLock');
  return (
    <>
      <RowGroup title={title} help={t(isUnavailable ? 'mob.lock.none' : 'mob.lock.help')}>
        <OptionList
          label={title}
          options={TIMEOUTS.map(([value, key]) => ({ value, label: t(key) }))}
          value={seconds}
          disabled={isUnavailable}
          onChange={choose}
        />
        {isOn && (
          <ListRow icon="keypad" title={t('mob.pin.change')} onPress={() => setTask(CHANGE_PIN)} />
        )}
      </RowGroup>
      {task && <PinTaskSheet task={task} onClose={() => setTask(undefined)} />}
    </>
  );
}
