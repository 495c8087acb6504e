/** Gives the space a new name. */
import { useEffect, useState } from 'react';
import { useT } from '#/i18n/t';
import { failureText } from '#/spaces/kit/failureText';
import { Button } from '#/ui/controls/Button';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { SpaceNameField } from './create/SpaceNameField';

/**
 * Keeps a draft of the name in its own state and hands onSave the trimmed text. Typing changes the
 * draft and clears the last error, while a new name prop replaces the draft altogether. The sheet
 * closes through onDone once the save has succeeded.
 */
export interface RenameSheetProps {
  name: string;
  onSave(name: string): Promise<unknown>;
  onClose(): void;
}

export function RenameSheet({ name, onSave, onClose }: RenameSheetProps) {
  const t = useT();
  const [text, setText] = useState(name);
  const { run, busy, error, setError } = useAction();
  // Another member renamed the space meanwhile.
  useEffect(() => {
    setText(name);
    setError();
  }, [name, setError]);
  const wanted = text.trim();
  // The submit key calls save as well, and a disabled button doesn't stop it, so save checks this
  // itself. With the name "Trip", typing " Trip " trims to "Trip" and nothing is sent.
  const canSave = wanted !== '' && wanted !== name;
  const save = () =>
    canSave && run(() => onSave(wanted), { onDone: onClose, errorText: failureText });
  return (
    <Sheet
      title={t('mob.space.rename')}
      dirty={wanted !== name.trim()}
      onClose={onClose}
      footer={<Button label={t('mob.space.save')} busy={busy} disabled={!canSave} onPress={save} />}
    >
      <SpaceNameField
        autoFocus
        selectTextOnFocus
        value={text}
        error={error}
        onChangeText={(typed) => {
          setText(typed);
          setError();
        }}
        onSubmitEditing={save}
      />
    </Sheet>
  );
}
