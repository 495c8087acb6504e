/** Addresses and keys that the owner copies into another system. */
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { clipboard } from '#/platform/clipboard';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Detail } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Row, Stack } from '#/ui/layout/stacks';
import { toast } from '#/ui/overlays/toast';

interface CopyButtonProps {
  text: string;
  label: string;
  hint?: string;
  /**
   * Called once for each press, after the attempt has ended, with false when the copy failed.
   */
  onResult(isCopied: boolean): void;
}

/**
 * The remaining props are spread before `onPress`, so a caller can change the look but not replace
 * the copying. A refused clipboard becomes a false result and not an unhandled rejection.
 */
export function CopyButton({ text, onResult, ...button }: CopyButtonProps) {
  const copy = () =>
    clipboard.copyText(text).then(
      () => onResult(true),
      () => onResult(false),
    );
  return <Button size="sm" variant="secondary" icon="copy" {...button} onPress={copy} />;
}

/**
 * Uses the plain `t` and not the hook, because it looks the text up when the copy ends, outside
 * any render.
 */
const toastResult = (doneKey: TextKey) => (isCopied: boolean) =>
  toast(t(isCopied ? doneKey : 'mob.modules.copyFailed'));

/**
 * The button's label is the same in every row, so the hint says which address it copies.
 */
export function UrlRow({ label, value }: { label: string; value: string }) {
  const t = useT();
  const onResult = toastResult('mob.modules.urlCopied');
  return (
    <Stack gap="sm">
      <Detail label={label} value={value} mono selectable />
      <Row>
        <CopyButton text={value} label={t('mob.modules.copy')} hint={label} onResult={onResult} />
      </Row>
    </Stack>
  );
}

interface OneTimeKeyProps {
  label: string;
  value: string;
  note: string;
  onHide(): void;
}

/**
 * Keeps no state of its own: the key stays visible until the parent reacts to `onHide` and stops
 * rendering it. The value is selectable, so it can still be copied by hand when the button fails.
 */
export function OneTimeKey({ label, value, note, onHide }: OneTimeKeyProps) {
  const t = useT();
  const onResult = toastResult('mob.modules.keyCopied');
  const hideLabel = t('shared.modules.businessKeyHide');
  return (
    <Stack gap="sm">
      <Notice tone="warn" icon="key">
        {note}
      </Notice>
      <Detail label={label} value={value} mono selectable />
      <ButtonRow>
        <CopyButton
          text={value}
          label={t('mob.modules.copyKey')}
          hint={label}
          onResult={onResult}
        />
        <Button size="sm" variant="ghost" label={hideLabel} onPress={onHide} />
      </ButtonRow>
    </Stack>
  );
}
