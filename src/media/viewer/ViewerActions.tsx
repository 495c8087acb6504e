/** The viewer's share, save and close buttons. */
import { useEffect, useState } from 'react';
import { useT } from '#/i18n/t';
import { ON_MEDIA } from '#/media/onMedia';
import { IconButton } from '#/ui/controls/IconButton';

/**
 * How long the check mark stays before the button offers saving again.
 */
const SAVED_MARK_MS = 1800;

export interface ViewerActionsProps {
  /**
   * Without this callback the share button isn't shown; the same holds for `onSave`.
   */
  onShare?(): void;
  /** True when saved. The caller tells the user about a failure. */
  onSave?(): Promise<boolean>;
  onClose(): void;
}

export function ViewerActions({ onShare, onSave, onClose }: ViewerActionsProps) {
  const t = useT();
  const color = ON_MEDIA.ink;
  return (
    <>
      {onShare && (
        <IconButton icon="share" label={t('mob.viewer.share')} color={color} onPress={onShare} />
      )}
      {onSave && <SaveButton onSave={onSave} />}
      <IconButton icon="close" label={t('mob.image.close')} color={color} onPress={onClose} />
    </>
  );
}

/**
 * Goes from idle to saving, then to saved or straight back to idle. Only "saved" ends by a timer.
 */
function SaveButton({ onSave }: { onSave(): Promise<boolean> }) {
  const t = useT();
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle');
  // The cleanup also runs when the state changes, so saving again while the mark is showing
  // cancels the old timer, which would otherwise end the busy state too early.
  useEffect(() => {
    if (state !== 'saved') return;
    const timer = setTimeout(() => setState('idle'), SAVED_MARK_MS);
    return () => clearTimeout(timer);
  }, [state]);

  // A result of false and a rejected promise both lead back to idle, so a failure never leaves the
  // button busy and the user can try again.
  function save() {
    setState('saving');
    onSave().then(
      (isSaved) => setState(isSaved ? 'saved' : 'idle'),
      () => setState('idle'),
    );
  }

  return (
    <IconButton
      icon={state === 'saved' ? 'check' : 'download'}
      label={t(state === 'saved' ? 'mob.viewer.saved' : 'mob.viewer.save')}
      color={ON_MEDIA.ink}
      busy={state === 'saving'}
      onPress={save}
    />
  );
}
