/** Asks for the name and type of a new space. Mount it only while it is open. */
import { useState } from 'react';
import { t, useT } from '#/i18n/t';
import type { SpaceType } from '#/model/records';
import { spaceErrorText } from '#/spaces/core/spaceTexts';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { SpaceNameField } from './SpaceNameField';
import { SpaceTypePicker } from './SpaceTypePicker';

/**
 * Collects a name and a type and passes them to onCreate when the button is pressed. The sheet
 * closes itself on success; on failure it stays open with the input kept and the error above the
 * button. Typing in the name field clears that error.
 */
export interface NewSpaceSheetProps {
  /** Goes on when the sheet is closed meanwhile. */
  onCreate(name: string, type: SpaceType): Promise<unknown>;
  onClose(): void;
}

export const createFailedText = (error: unknown) =>
  spaceErrorText(error) ?? t('mob.space.new.failed');

export function NewSpaceSheet({ onCreate, onClose }: NewSpaceSheetProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  const [type, setType] = useState<SpaceType>('notes');
  const { run, busy, error, setError } = useAction();
  // A name of spaces only trims to an empty one, which disables the button and doesn't count as
  // unsaved input. While the request runs the sheet isn't dirty either, since closing it then
  // loses nothing.
  const name = typed.trim();
  // Has no check for an empty name, unlike the rename sheet, because the button is the only way to
  // call it.
  const create = () =>
    run(() => onCreate(name, type), { onDone: onClose, errorText: createFailedText });
  return (
    <Sheet
      title={t('mob.space.new')}
      dirty={name !== '' && !busy}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button label={t('mob.space.new.create')} busy={busy} disabled={!name} onPress={create} />
        </>
      }
    >
      <SpaceNameField
        value={typed}
        onChangeText={(text) => {
          setTyped(text);
          setError();
        }}
      />
      <SpaceTypePicker value={type} onChange={setType} />
      <Notice tone="neutral" icon="unlock">
        {t('mob.space.new.honest')}
      </Notice>
    </Sheet>
  );
}
