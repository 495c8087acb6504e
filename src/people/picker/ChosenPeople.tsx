/** The people picked so far, as chips that remove them again. */
import { type RefObject, useEffect, useRef } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import type { Person } from '#/model/people/person';
import { Chip, ChipRow } from '#/ui/choices/Chip';

/** Scrolls to the person picked last when the chips overflow. */
function useLatestInView(list: RefObject<ScrollView | null>, count: number) {
  // Starts at the current count, so that people who are there at the first render cause no
  // scrolling.
  const before = useRef(count);
  useEffect(() => {
    // Going from 3 to 4 people scrolls; going from 4 to 3 leaves the list where the user had it.
    if (count > before.current) list.current?.scrollToEnd();
    before.current = count;
  }, [list, count]);
}

export interface ChosenPeopleProps {
  people: readonly Person[];
  onRemove(person: Person): void;
}

export function ChosenPeople({ people, onRemove }: ChosenPeopleProps) {
  const t = useT();
  const list = useRef<ScrollView>(null);
  useLatestInView(list, people.length);
  // Must stay below the hooks, which have to run in the same order on each render, also when
  // nobody is picked.
  if (people.length === 0) return null;
  return (
    <ScrollView ref={list} keyboardShouldPersistTaps="handled" style={styles.chosen}>
      <ChipRow>
        {people.map((person) => (
          <Chip
            key={person.id}
            label={person.name}
            numberOfLines={0}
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
 * Without `flexGrow: 0` the scroll view would take up free height even for a single row of chips.
 */
const styles = StyleSheet.create({ chosen: { flexGrow: 0, maxHeight: 96 } });
