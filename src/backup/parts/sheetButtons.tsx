/** The buttons that all backup and transfer sheets have. */
import { useT } from '#/i18n/t';
import { Button, type ButtonProps } from '#/ui/controls/Button';

export function CancelButton({ onPress }: Pick<ButtonProps, 'onPress'>) {
  return <Button variant="secondary" label={useT()('shared.backup.cancel')} onPress={onPress} />;
}

export function CloseButton(props: Pick<ButtonProps, 'onPress' | 'variant'>) {
  return <Button label={useT()('shared.backup.close')} {...props} />;
}

/** Starts a job, which needs the list of conversations and so has to wait for the engine. */
export function StartButton({
  ready,
  label,
  disabled,
  ...props
}: ButtonProps & { ready: boolean }) {
  const t = useT();
  return (
    <Button
      {...props}
      label={ready ? label : t('shared.backup.waiting')}
      disabled={disabled || !ready}
    />
  );
}
