/**
 * Creates a group from a name and chosen people. Both survive closing the sheet, and are cleared
 * only when the group has been created.
 */

import { useState } from 'react';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import type { Person } from '#/model/people/person';
import { ChosenPeople } from '#/people/picker/ChosenPeople';
import { PeoplePicker } from '#/people/picker/PeoplePicker';
import type { LookupUser } from '#/people/types';
import { useDelayedFocus } from '#/people/useDelayedFocus';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';

export interface NewGroupSheetProps {
  /**
   * The parent hides the sheet with this instead of unmounting it. Unmounting would lose the name
   * and the chosen people, which are kept in this component's state.
   */
  visible: boolean;
  /** In the order to show. */
  people: readonly Person[];
  /** Present while the server can be asked. */
  lookup?: LookupUser;
  /** Resolves when the new group is listed and open. */
  onCreate(name: string, memberIds: UserId[]): Promise<unknown>;
  onClose(): void;
}

const MAX_NAME = 60;

/**
 * The picker appends to the chosen people and gets their ids as the ones to exclude, so that
 * nobody is chosen twice. Removing compares by identity, so ChosenPeople must hand back the very
 * object it was given.
 */
export function NewGroupSheet({ visible, people, lookup, onCreate, onClose }: NewGroupSheetProps) {
  const t = useT();
  // What the sheet doesn't use itself stays in creation and is spread into the footer. A new value
  // returned by the hook would end up there too, unless it is taken out here.
  const { name, setName, chosen, setChosen, ...creation } = useNewGroup(onCreate, onClose);
  // Depends on visible as well, because the component stays mounted while the sheet is closed.
  const field = useDelayedFocus(visible && hasKeyboard());
  const label = t('shared.group.renamePlaceholder');
  return (
    // A fixed height keeps the search field in place when fewer people match.
    <Sheet
      list
      height="92%"
      title={t('mob.group.new')}
      visible={visible}
      onClose={onClose}
      footer={<Foot {...creation} />}
    >
      <PeoplePicker
        above={
          <>
            <Field
              ref={field}
              label={label}
              placeholder={label}
              value={name}
              onChangeText={setName}
              maxLength={MAX_NAME}
              count={codePointCount(name)}
            />
            <ChosenPeople
              people={chosen}
              onRemove={(gone) => setChosen(chosen.filter((person) => person !== gone))}
            />
          </>
        }
        people={people}
        exclude={chosen.map(({ id }) => id)}
        lookup={lookup}
        onPick={(person) => setChosen([...chosen, person])}
      />
    </Sheet>
  );
}

/**
 * Holds the draft of the group and the state of its creation. It lives above the sheet's content,
 * so closing the sheet doesn't touch it.
 */
function useNewGroup(onCreate: NewGroupSheetProps['onCreate'], onClose: () => void) {
  const t = useT();
  const [name, setName] = useState('');
  const [chosen, setChosen] = useState<readonly Person[]>([]);
  const { run, busy, error } = useAction();
  // Clears the draft before closing, so that the next opening starts with an empty name and nobody
  // chosen. Closing by hand goes straight to onClose and skips this.
  const onDone = () => {
    setName('');
    setChosen([]);
    onClose();
  };
  // The ids keep the order in which the people were chosen.
  const memberIds = chosen.map(({ id }) => id);
  const create = () =>
    run(() => onCreate(name.trim(), memberIds), { onDone, errorText: t('mob.group.createFailed') });
  // Needs both parts: a name of spaces with two people isn't ready, nor is 'Team' with nobody
  // chosen. A single character is enough for a name.
  const isReady = name.trim() !== '' && chosen.length > 0;
  return { name, setName, chosen, setChosen, isReady, busy, error, create };
}

/**
 * Derived from the hook's return type, so a changed type there shows up in the footer when
 * compiling.
 */
type FootProps = Pick<ReturnType<typeof useNewGroup>, 'isReady' | 'busy' | 'error' | 'create'>;

/**
 * An error replaces the hint about what is missing, so at most one of them is shown above the
 * button.
 */
function Foot({ isReady, busy, error, create }: FootProps) {
  const t = useT();
  return (
    <>
      <ErrorText>{error}</ErrorText>
      {!error && !isReady && <Muted cap="ui">{t('mob.group.needNameAndPeople')}</Muted>}
      <Button label={t('mob.group.create')} disabled={!isReady} busy={busy} onPress={create} />
    </>
  );
}
