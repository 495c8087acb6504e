/** Asks for the current PIN, and shows wrong tries, waits and the block. */
import { useCallback, useEffect, useState } from 'react';
import { useCountdown } from '#/base/countdown';
import { countdownText } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { pinHeld, verifyPin } from '#/lock/appLock';
import type { PinCheckResult } from '#/lock/pin';
import { TextButton } from '#/ui/controls/TextButton';
import { PinPad } from './PinPad';
import { useDigits } from './useDigits';

export interface PinCheckProps {
  title: string;
  intro: string;
  /** A warning in place of the intro. */
  notice?: string;
  /**
   * Awaited, so the digit handler isn't finished until the caller's work is.
   */
  onRight(): void | Promise<void>;
  /** Also called when no PIN is stored. */
  onForgot(): void;
  onBiometric?(): void;
  onCancel?(): void;
}

type Result = PinCheckResult | { kind: 'failed' };

/**
 * The order is the priority. A block hides everything else, and a running wait hides the result
 * that caused it. When the countdown reaches 0, the text falls back to that result, such as the
 * tries left.
 */
function warningText(result: Result | undefined, waitSeconds: number): string | undefined {
  if (result?.kind === 'blocked') return t('mob.pin.blocked');
  if (waitSeconds > 0) return t('mob.pin.wait', { time: countdownText(waitSeconds) });
  if (result?.kind === 'failed') return t('mob.pin.readFailed');
  if (result?.kind !== 'wrong') return undefined;
  const n = result.triesLeft;
  // With 2 tries left the text names the number. With 0 it only says that the PIN was wrong.
  return n > 0 ? t('mob.pin.wrong', { n }) : t('mob.pin.wrongOnly');
}

export function PinCheck(props: PinCheckProps) {
  const { title, intro, notice, onRight, onForgot, onBiometric, onCancel } = props;
  const [result, setResult] = useState<Result>();
  const [waitSeconds, startWait] = useCountdown();
  const show = useCallback(
    (next: Result) => {
      setResult(next);
      // A result without waitMs sets the countdown to 0, so each new result replaces the earlier
      // wait too.
      startWait('waitMs' in next ? next.waitMs : 0);
    },
    [startWait],
  );
  // Shows a wait or block left from earlier tries before the first digit is typed. The effect
  // depends on show, which is why show is memoised.
  useEffect(() => {
    pinHeld().then(
      (hold) => hold && show(hold),
      () => {
        // The check enforces a wait by itself, and reports a store that can't be read.
      },
    );
  }, [show]);
  const digits = useDigits(async (pin) => {
    // A rejection becomes a result of its own, so it appears as a message on the pad like a wrong
    // PIN does.
    const checked = await verifyPin(pin).catch((): Result => ({ kind: 'failed' }));
    if (checked.kind === 'ok') await onRight();
    else if (checked.kind === 'none') onForgot();
    else show(checked);
  });

  // A block disables the digits and removes the biometric key. The link for a forgotten PIN
  // remains, with another label, as the way on.
  const isBlocked = result?.kind === 'blocked';
  const warning = warningText(result, waitSeconds) ?? notice;
  return (
    <PinPad
      title={title}
      message={warning ?? intro}
      bad={warning !== undefined}
      entered={digits.value.length}
      disabled={digits.busy || waitSeconds > 0 || isBlocked}
      onDigit={(digit) => {
        // The first new digit removes the old warning. A block can't be cleared this way, because
        // the digit keys are disabled then.
        setResult(undefined);
        digits.add(digit);
      }}
      onDelete={digits.remove}
      onBiometric={isBlocked ? undefined : onBiometric}
      footer={
        <>
          <TextButton
            label={t(isBlocked ? 'mob.pin.useDevice' : 'mob.pin.forgot')}
            onPress={onForgot}
          />
          {onCancel && <TextButton label={t('mob.common.cancel')} onPress={onCancel} />}
        </>
      }
    />
  );
}
