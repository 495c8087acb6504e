/** Lets the user choose a PIN and repeat it. */
import { type ReactNode, useState } from 'react';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { pinProblem } from '#/lock/pin';
import { PinPad } from './PinPad';
import { useDigits } from './useDigits';

export interface NewPinProps {
  /** Replaces the help of the first step. */
  help?: string;
  /** A rejection starts the choice over. After a success the caller closes the screen. */
  onChosen(pin: string): Promise<void>;
  footer: ReactNode;
}

export function NewPin({ help, onChosen, footer }: NewPinProps) {
  const t = useT();
  const [first, setFirst] = useState<string>();
  const [error, setError] = useState<string>();

  function startOver(reasonKey: TextKey) {
    setFirst(undefined);
    setError(t(reasonKey));
  }
  const digits = useDigits(async (pin) => {
    if (first === undefined) return pinProblem(pin) ? startOver('mob.pin.weak') : setFirst(pin);
    if (pin !== first) return startOver('mob.pin.mismatch');
    await onChosen(pin).catch(() => startOver('mob.pin.saveFailed'));
  });

  const stepHelp = first ? t('mob.pin.againHelp') : (help ?? t('mob.pin.newHelp'));
  return (
    <PinPad
      title={t(first ? 'mob.pin.again' : 'mob.pin.new')}
      message={error ?? stepHelp}
      bad={error !== undefined}
      entered={digits.value.length}
      disabled={digits.busy}
      onDigit={(digit) => {
        setError(undefined);
        digits.add(digit);
      }}
      onDelete={digits.remove}
      footer={footer}
    />
  );
}
