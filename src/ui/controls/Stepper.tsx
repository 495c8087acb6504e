/** A square button that steps once on a tap and keeps stepping while it is held. */
import { useEffect, useRef, useState } from 'react';
import { useT } from '#/i18n/t';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
import type { IconName } from './Icon';
import { IconButton } from './IconButton';

const HOLD_MS = 400;
const REPEAT_MS = 110;

export interface StepperProps {
  label: string;
  icon: IconName;
  disabled?: boolean;
  onStep(): void;
}

export function Stepper({ label, icon, disabled, onStep }: StepperProps) {
  const t = useT();
  const { c } = useTheme();
  const [isHeld, setHeld] = useState(false);
  const latest = useRef(onStep);
  latest.current = onStep;
  // A disabled pressable may never report the release.
  if (disabled && isHeld) setHeld(false);
  useEffect(() => {
    if (!isHeld) return;
    latest.current();
    const timer = setInterval(() => latest.current(), REPEAT_MS);
    return () => clearInterval(timer);
  }, [isHeld]);
  return (
    <IconButton
      icon={icon}
      label={label}
      size={20}
      color={c.fg}
      accessibilityHint={t('mob.schedule.holdHint')}
      disabled={disabled}
      onPress={onStep}
      delayLongPress={HOLD_MS}
      // A long press that isn't followed by a release (the right mouse button) must not repeat.
      onLongPress={(event) => setHeld(event?.type !== 'contextmenu')}
      onPressOut={() => setHeld(false)}
      style={{ borderRadius: radius.md, backgroundColor: c.control }}
    />
  );
}
