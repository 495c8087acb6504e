/**
 * A small button that can ask first. Its label is also the title and the confirm button of the
 * dialog.
 */
import { Button, type ButtonProps } from '#/ui/controls/Button';
import { confirmAsk } from '#/ui/overlays/dialogs';

export interface ConfirmButtonProps extends ButtonProps {
  /** Without a question, a press acts at once. */
  question?: string;
  destructive?: boolean;
}

export function ConfirmButton({ question, destructive, onPress, ...button }: ConfirmButtonProps) {
  async function press() {
    const { label } = button;
    if (!question || (await confirmAsk(label, question, label, { destructive }))) onPress();
  }
  return <Button size="sm" variant="secondary" {...button} onPress={() => void press()} />;
}
