/** The PIN steps before a change of the app lock: the current PIN, a new one, or both. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { choosePin, lockAvailable, verifyDevice } from '#/lock/appLock';
import { TextButton } from '#/ui/controls/TextButton';
import { toast } from '#/ui/overlays/toast';
import { NewPin } from './NewPin';
import { PinCheck } from './PinCheck';
import { PinFrame } from './PinFrame';

export interface PinTask {
  /** Asks for the current PIN first. */
  check: boolean;
  /** Goes on to a new PIN after the current one. */
  choose: boolean;
  /** The lock stays on, so a forgotten PIN must be replaced. */
  keepsLock: boolean;
  /** Runs on success, before the sheet closes. */
  onPassed(): void | Promise<void>;
}

export function PinTaskSheet({ task, onClose }: { task: PinTask; onClose(): void }) {
  const t = useT();
  const [step, setStep] = useState<'check' | 'choose' | 'replace'>(task.check ? 'check' : 'choose');

  async function finish() {
    await task.onPassed();
    onClose();
  }
  async function recover() {
    if (await verifyDevice()) return task.keepsLock ? setStep('replace') : finish();
    if (!(await lockAvailable())) toast(t('mob.pin.deviceNeeded'));
  }

  return (
    <PinFrame
      aria-label={t('web.onb.set.sec.appLock')}
      animationType="slide"
      onRequestClose={onClose}
    >
      {step === 'check' ? (
        <PinCheck
          title={t('mob.pin.current')}
          intro={t('mob.pin.currentHelp')}
          onRight={task.choose ? () => setStep('choose') : finish}
          onForgot={recover}
          onCancel={onClose}
        />
      ) : (
        <NewPin
          help={step === 'replace' ? t('mob.pin.upgrade') : undefined}
          onChosen={(pin) => choosePin(pin).then(finish)}
          footer={<TextButton label={t('mob.common.cancel')} onPress={onClose} />}
        />
      )}
    </PinFrame>
  );
}
