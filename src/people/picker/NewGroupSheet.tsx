/**
 * Makes a group of a name and people. What was chosen stays while the sheet is closed; only a
 * created group clears it.
 */

import { type RefObject, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, type TextInput } from 'react-native';
import { useT } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import type { Person } from '#/model/people/person';
import type { NewGroupSheetProps } from '#/people/types';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { PeoplePicker } from './PeoplePicker';

const MAX_NAME = 60;
/** Until the menu that led here has closed and given the focus back. */
const FOCUS_AFTER_MS = 350;

/**
 * Wires the form together. Each pick appends to `chosen`, whose ids go back to the picker as
 * `exclude`, so a picked person is no longer offered. Removal compares objects, not ids, which
 * works because `Chosen` hands back the very object it was given. The state lives here and not
 * inside `Sheet`, so it lasts as long as this component stays mounted, whatever `visible` says.
 */
export function NewGroupSheet({ visible, people, lookup, onCreate, onClose }: NewGroupSheetProps) {
  const t = useT();
  // What remains in `creation` is exactly what `Foot` takes.
  const { name, setName, chosen, setChosen, ...creation } = useNewGroup(onCreate, onClose);
  const field = useFirstField(visible);
  const label = t('shared.group.renamePlaceholder');
  return (
    // A fixed height keeps the search field in place when fewer people match.
    <Sheet
      list
      height="92%"
      title={t('mob.group.new')}
      visible={visible}
      onClose={onClose}
      toolbar={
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
          <Chosen
            people={chosen}
            onRemove={(gone) => setChosen(chosen.filter((person) => person !== gone))}
          />
        </>
      }
      footer={<Foot {...creation} />}
    >
      <PeoplePicker
        people={people}
        exclude={chosen.map(({ id }) => id)}
        lookup={lookup}
        onPick={(person) => setChosen([...chosen, person])}
      />
    </Sheet>
  );
}

/**
 * Focuses the name field each time the sheet becomes visible, but leaves it alone where
 * `hasKeyboard()` is false.
 */
function useFirstField(visible: boolean) {
  const field = useRef<TextInput>(null);
  useEffect(() => {
    if (!visible || !hasKeyboard()) return;
    const timer = setTimeout(() => field.current?.focus(), FOCUS_AFTER_MS);
    // Closing the sheet within the 350 ms cancels the focus, which would otherwise land in a sheet
    // on its way out.
    return () => clearTimeout(timer);
  }, [visible]);
  return field;
}

/**
 * Holds the draft of the group and the state of its creation. `isReady` only informs the caller:
 * `create` does not check it, so the button has to be disabled while it is false.
 */
function useNewGroup(onCreate: NewGroupSheetProps['onCreate'], onClose: () => void) {
  const t = useT();
  const [name, setName] = useState('');
  const [chosen, setChosen] = useState<readonly Person[]>([]);
  const { run, busy, error } = useAction();
  // Handed to `run` together with the error text. It empties the draft before closing, so that the
  // next opening starts afresh.
  const onDone = () => {
    setName('');
    setChosen([]);
    onClose();
  };
  const memberIds = chosen.map(({ id }) => id);
  const create = () =>
    run(() => onCreate(name.trim(), memberIds), { onDone, errorText: t('mob.group.createFailed') });
  // A name of spaces counts as empty. `create` trims in the same way, so "  Trip " becomes "Trip".
  const isReady = name.trim() !== '' && chosen.length > 0;
  return { name, setName, chosen, setChosen, isReady, busy, error, create };
}

/** Scrolls to the person picked last when the chips overflow. */
function useLatestInView(list: RefObject<ScrollView | null>, count: number) {
  // The count of the previous run, kept in a ref because changing it must not render again.
  const before = useRef(count);
  useEffect(() => {
    if (count > before.current) list.current?.scrollToEnd();
    before.current = count;
  }, [list, count]);
}

interface ChosenProps {
  people: readonly Person[];
  onRemove(person: Person): void;
}

function Chosen({ people, onRemove }: ChosenProps) {
  const t = useT();
  const list = useRef<ScrollView>(null);
  useLatestInView(list, people.length);
  // Comes after the hooks, so their order holds when the last chip goes. The first pick mounts the
  // scroll view before the effect runs.
  if (people.length === 0) return null;
  return (
    <ScrollView ref={list} keyboardShouldPersistTaps="handled" style={styles.chosen}>
      <ChipRow>
        {people.map((person) => (
          <Chip
            key={person.id}
            label={person.name}
            endIcon="close"
            accessibilityLabel={t('mob.group.removeChosen', { name: person.name })}
            onPress={() => onRemove(person)}
          />
        ))}
      </ChipRow>
    </ScrollView>
  );
}

/**
 * Taken from the hook's return type, so a change there shows up here as a type error.
 */
type FootProps = Pick<ReturnType<typeof useNewGroup>, 'isReady' | 'busy' | 'error' | 'create'>;

/**
 * An error takes the place of the hint about what is still needed.
 */
function Foot({ isReady, busy, error, create }: FootProps) {
  const t = useT();
  return (
    <>
      <ErrorText>{error}</ErrorText>
      {!error && !isReady && <Muted>{t('mob.group.needNameAndPeople')}</Muted>}
      <Button label={t('mob.group.create')} disabled={!isReady} busy={busy} onPress={create} />
    </>
  );
}

const styles = StyleSheet.create({ chosen: { flexGrow: 0, maxHeight: 96 } });
