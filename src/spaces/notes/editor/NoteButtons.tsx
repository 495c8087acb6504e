/** The buttons in the editor's header: pin, share, and a menu to archive or delete the note. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import type { Note } from '#/spaces/core/types';
import { IconButton } from '#/ui/controls/IconButton';
import { selectedState } from '#/ui/controls/selectedState';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { toast } from '#/ui/overlays/toast';
import { useTheme } from '#/ui/theme/theme';
import type { NoteEdits } from './noteEdits';

/**
 * Shows the actions on a whole note and passes them to `edits`, which sends typed title and body
 * text ahead of a change. Without `editable` only sharing is left. Pinning acts at once, while
 * archiving and deleting sit in a sheet, and deleting asks first. Both can end in `onClose`, which
 * the owner of the editor provides.
 */
export interface NoteButtonsProps {
  /** Missing while the note doesn't exist yet, and for a member who only reads. */
  editable?: Note;
  edits: NoteEdits;
  onShare(): void;
  onClose(): void;
}

export function NoteButtons({ editable, edits, onShare, onClose }: NoteButtonsProps) {
  const t = useT();
  const { c } = useTheme();
  const [isMenuOpen, setMenuOpen] = useState(false);
  // Built ahead of the early return because both outcomes show the same button.
  const share = <IconButton icon="share" label={t('mob.space.share.note')} onPress={onShare} />;
  if (!editable) return share;
  const { pinned, archived } = editable;
  const deleteLabel = t('shared.space.deleteNoteAction');

  // Works as a toggle on the value of the last render. With `archived` false it sends true,
  // confirms that and closes the editor; with true it sends false and the editor stays open.
  function archive() {
    edits.change({ archived: !archived });
    toast(t(archived ? 'mob.space.note.unarchived' : 'mob.space.note.archived'));
    if (!archived) onClose();
  }

  async function remove() {
    const [title, body] = [t('mob.space.note.deleteTitle'), t('mob.space.note.deleteBody')];
    if (!(await confirmAsk(title, body, deleteLabel, { destructive: true }))) return;
    // Must come before `onClose`. It discards the typed text and then deletes the note, so the
    // unmounting editor finds no words left to send for it.
    edits.remove();
    toast(t('mob.space.note.deleted'));
    onClose();
  }

  return (
    <>
      <IconButton
        {...selectedState(pinned)}
        icon={pinned ? 'unpin' : 'pin'}
        color={pinned ? c.accent : undefined}
        label={t(pinned ? 'mob.space.note.unpin' : 'mob.space.note.pin')}
        onPress={() => edits.change({ pinned: !pinned })}
      />
      {share}
      <IconButton icon="more" label={t('mob.space.note.more')} onPress={() => setMenuOpen(true)} />
      <MessageSheet
        visible={isMenuOpen}
        showReactions={false}
        closeLabel={t('mob.space.note.more')}
        onClose={() => setMenuOpen(false)}
        actions={[
          {
            label: t(archived ? 'mob.space.note.unarchive' : 'mob.space.note.archiveIt'),
            icon: archived ? 'unarchive' : 'archive',
            group: 0,
            onPress: archive,
          },
          { label: deleteLabel, icon: 'trash', group: 1, danger: true, onPress: remove },
        ]}
      />
    </>
  );
}
