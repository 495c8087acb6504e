/** The arrangement and the colours of a dialog's buttons. */
import type { AlertButton } from 'react-native';
import type { ColorToken } from '#/ui/theme/tokens';

/**
 * The longest label, in characters, that still fits a row: 14 stay side by side, 15 stack.
 */
const LONG_LABEL = 14;

export type DialogLook = 'neutral' | 'soft' | 'destructive' | 'primary';

export const lookColors: Readonly<Record<DialogLook, { fill: ColorToken; ink: ColorToken }>> = {
  neutral: { fill: 'control', ink: 'fg' },
  soft: { fill: 'accent-soft', ink: 'accent' },
  destructive: { fill: 'danger', ink: 'danger-fg' },
  primary: { fill: 'accent', ink: 'accent-fg' },
};

const isCancel = (button?: AlertButton) => button?.style === 'cancel';
const isDestructive = (button?: AlertButton) => button?.style === 'destructive';

export function dialogLayout(buttons: AlertButton[]): {
  stacked: boolean;
  buttons: { button: AlertButton; look: DialogLook }[];
} {
  // One long label is enough to stack them all, Cancel included; a button without text counts as
  // length 0.
  const stacked =
    buttons.length > 2 || buttons.some((button) => (button.text ?? '').length > LONG_LABEL);
  // Only a stack is reordered, with Cancel moved to the bottom. A row keeps the caller's order,
  // which the rule for the first of a pair relies on.
  const ordered = stacked
    ? [...buttons.filter((button) => !isCancel(button)), ...buttons.filter(isCancel)]
    : buttons;
  const choices = buttons.filter((button) => !isCancel(button)).length;
  // The index is the place in `ordered`, not in `buttons`.
  const look = (button: AlertButton, index: number): DialogLook => {
    if (isCancel(button)) return 'neutral';
    const firstOfPair = !stacked && ordered.length === 2 && index === 0;
    // Of No and Yes, No steps back to neutral so that Yes alone is primary. Beside a Cancel, the
    // first button keeps its colour.
    if (firstOfPair && !isDestructive(button) && !isCancel(ordered[1])) return 'neutral';
    if (isDestructive(button)) return 'destructive';
    // Equal choices in a stack share the soft look; a lone choice, stacked only for its long
    // label, stays primary.
    return stacked && choices > 1 ? 'soft' : 'primary';
  };
  return {
    stacked,
    buttons: ordered.map((button, index) => ({ button, look: look(button, index) })),
  };
}

/** A notice with one button can be dismissed, a question cannot, unless the caller says so. */
export const isCancelable = (dialog: {
  buttons: AlertButton[];
  options?: { cancelable?: boolean };
}): boolean => dialog.options?.cancelable ?? dialog.buttons.length < 2;
