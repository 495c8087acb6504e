/**
 * Shows the history that one member shared. Its lines are plain text and don't look like bubbles,
 * because the sharer could have written anything.
 */
import type { HistoryLine, SharedHistoryBlock } from '#/engine/history/sharedHistory';
import { formatDateTime } from '#/i18n/formats';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Label, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { Sheet } from '#/ui/overlays/Sheet';

interface Props {
  block: SharedHistoryBlock;
  sharerName: string;
  /**
   * Called only once the user has confirmed, and after `onClose`.
   */
  onRemove(): void;
  onClose(): void;
}

export function BlockSheet({ block, sharerName: name, onRemove, onClose }: Props) {
  const t = useT();
  const removeLabel = t('shared.historyGroup.remove');
  async function remove() {
    const question = t('shared.historyGroup.removeConfirm');
    // Declining leaves the sheet open and the block untouched. After a yes, closing matters as
    // much as removing: `GroupHistoryBar` remembers the sharer whose block is open, and if that
    // stayed set, a later block from the same member would open by itself.
    if (!(await confirmAsk(removeLabel, question, removeLabel, { destructive: true }))) return;
    onClose();
    onRemove();
  }
  return (
    <Sheet title={t('shared.historyGroup.title', { name })} onClose={onClose}>
      <Notice tone="warn" icon="alert">
        {t('shared.historyGroup.unchecked', { name })}
      </Notice>
      {block.msgs.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the sharer's sequence numbers may repeat.
        <Line key={at} {...line} />
      ))}
      <Button variant="danger-ghost" icon="trash" label={removeLabel} onPress={remove} />
    </Sheet>
  );
}

/**
 * The name comes from the shared line itself and isn't looked up among the members, so it is only
 * what the sharer's data says.
 */
function Line({ name, createdAt, text, file }: HistoryLine) {
  const t = useT();
  // A line may have text, a file name, both or neither. `!!` turns an empty string into false,
  // since React Native can't render a bare string outside a text element.
  return (
    <Stack gap="xxs">
      <Label>{`${isolate(name)} · ${formatDateTime(new Date(createdAt), { year: true })}`}</Label>
      {!!text && <AppText cap="none">{text}</AppText>}
      {!!file && <Muted>{t('shared.historyGroup.attachment', { name: file })}</Muted>}
    </Stack>
  );
}
