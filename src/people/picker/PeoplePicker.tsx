/**
 * Picks people: those one knows by a part of their name, others by number, email or username. It
 * takes the height its caller leaves. The caller keeps the choice and gives it back in `exclude`.
 */

import { FlatList, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import type { Person } from '#/model/people/person';
import { usePersonSearch } from '#/people/search/usePersonSearch';
import type { LookupUser } from '#/people/types';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { SearchButton } from '#/ui/fields/SearchButton';
import { TextField } from '#/ui/fields/TextField';
import { PersonRow } from '#/ui/layout/PersonRow';
import { GUTTER, space } from '#/ui/theme/tokens';
import { offeredPeople } from './pickablePeople';

export interface PeoplePickerProps {
  /** In the order to show. */
  people: readonly Person[];
  /** User ids that are neither offered nor accepted. */
  exclude: readonly string[];
  /** There while the server can be asked. */
  lookup?: LookupUser;
  onPick(person: Person): void;
}

export function PeoplePicker({ people, exclude, lookup, onPick }: PeoplePickerProps) {
  const t = useT();
  const { search, text, value, found, busy, error } = usePersonSearch();
  const find = () => {
    if (!lookup) return;
    void search.search(lookup, ({ id }) =>
      exclude.includes(id) ? t('mob.people.already') : undefined,
    );
  };
  const offered = offeredPeople(people, exclude, text);
  const shown = found
    ? [personOf(found.user, t('mob.contacts.fallbackName')), ...offered]
    : offered;
  const label = t('mob.people.placeholder');
  return (
    <View style={styles.picker}>
      <View style={styles.field}>
        <TextField
          value={text}
          onChangeText={search.edit}
          onSubmitEditing={find}
          placeholder={label}
          aria-label={label}
          autoCapitalize="none"
          autoCorrect={false}
          returnKeyType="search"
          submitBehavior="submit"
          invalid={error !== undefined}
          end={
            value && lookup ? (
              <SearchButton canSearch busy={busy} isSearching={busy} onPress={find} />
            ) : undefined
          }
        />
        <ErrorText>{error}</ErrorText>
      </View>
      <FlatList
        data={shown}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <PersonRow
            person={item}
            onPress={() => {
              onPick(item);
              search.edit('');
            }}
          />
        )}
        ListEmptyComponent={<EmptyText>{t('mob.people.empty')}</EmptyText>}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
      />
    </View>
  );
}

const personOf = ({ id, name }: { id: string; name: string }, fallback: string): Person => ({
  id,
  name: name || fallback,
  hue: hueOf(id),
});

const styles = StyleSheet.create({
  picker: { flexGrow: 1, flexShrink: 1, minHeight: 0 },
  field: { gap: space.xs, paddingHorizontal: GUTTER, paddingBottom: space.sm },
  list: { flexGrow: 1, flexShrink: 1 },
});
