/**
 * Picks people: known ones by a part of their name, others by number, email or username. It fills
 * the height that its caller leaves. The caller keeps the choice and passes it back in `exclude`.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import type { Person } from '#/model/people/person';
import { pickContactText } from '#/people/discovery/discoveryDialogs';
import { hasAddressBook } from '#/people/discovery/phoneContacts';
import { SaveToPhoneRow } from '#/people/discovery/SaveToPhoneRow';
import type { Found } from '#/people/search/personSearch';
import { usePersonSearch } from '#/people/search/usePersonSearch';
import type { LookupUser } from '#/people/types';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { SearchButton } from '#/ui/fields/SearchButton';
import { TextField } from '#/ui/fields/TextField';
import { useHasRoomForFieldOnly } from '#/ui/frame/KeyboardSafe';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { PersonRow } from '#/ui/layout/PersonRow';
import { GUTTER, space } from '#/ui/theme/tokens';
import { offeredPeople } from './pickablePeople';

export interface PeoplePickerProps {
  /** In the order to show. */
  people: readonly Person[];
  /** User ids that are neither offered nor accepted. */
  exclude: readonly string[];
  /** Present while the server can be asked. */
  lookup?: LookupUser;
  onPick(person: Person): void;
  placeholder?: string;
  /** The text of an empty list. */
  empty?: string;
  /** Above the search field. It gives way during a search if the results would have no room. */
  above?: ReactNode;
}

/** A small phone has less than this left while its keyboard is up. */
const ROOMY_HEIGHT = 360;

export function PeoplePicker(props: PeoplePickerProps) {
  const { people, exclude, empty, above, onPick } = props;
  const t = useT();
  const query = usePersonSearch();
  const { search, text, found } = query;
  const offered = useMemo(() => offeredPeople(people, exclude, text), [people, exclude, text]);
  const [isLow, setLow] = useState(false);
  const hasRoomForList = !useHasRoomForFieldOnly();
  const isSideways = useIsWindowLow();
  function pick(person: Person) {
    onPick(person);
    search.edit('');
  }
  return (
    <View
      style={styles.picker}
      onLayout={({ nativeEvent }) => setLow(nativeEvent.layout.height < ROOMY_HEIGHT)}
    >
      <ScrollView
        persistentScrollbar
        keyboardShouldPersistTaps="handled"
        style={styles.fields}
        contentContainerStyle={[styles.ringRoom, isSideways && styles.line]}
      >
        {!!above && !(isLow && text) && (
          <View style={[styles.above, isSideways && styles.half]}>{above}</View>
        )}
        <View style={isSideways && styles.half}>
          <QueryField {...props} query={query} />
        </View>
      </ScrollView>
      <FlatList
        data={offered}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <PersonRow person={item} onPress={() => pick(item)} />}
        ListHeaderComponent={found && <FoundRows {...found} onPick={pick} />}
        ListEmptyComponent={
          found ? undefined : <EmptyText>{empty ?? t('mob.people.empty')}</EmptyText>
        }
        windowSize={7}
        keyboardShouldPersistTaps="handled"
        style={[styles.list, hasRoomForList && styles.roomyList]}
      />
    </View>
  );
}

type QueryFieldProps = PeoplePickerProps & { query: ReturnType<typeof usePersonSearch> };

function QueryField({ exclude, lookup, placeholder, query }: QueryFieldProps) {
  const t = useT();
  const { search, text, value, busy, error } = query;
  const label = placeholder ?? t('mob.people.placeholder');
  const refuse = ({ id }: { id: string }) =>
    exclude.includes(id) ? t('mob.people.already') : undefined;
  function find(typed: string | undefined) {
    if (!lookup || typed === undefined) return;
    search.edit(typed);
    void search.search(lookup, refuse);
  }
  const submit = () => find(busy ? undefined : text);
  return (
    <View style={styles.field}>
      <TextField
        value={text}
        onChangeText={search.edit}
        onSubmitEditing={submit}
        placeholder={label}
        aria-label={label}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        submitBehavior="submit"
        invalid={error !== undefined}
        end={
          value && lookup ? (
            <SearchButton canSearch busy={busy} isSearching={busy} onPress={submit} />
          ) : undefined
        }
      />
      <ErrorText>{error}</ErrorText>
      {lookup && hasAddressBook && (
        <TextButton
          icon="contact"
          size="small"
          label={t('mob.contacts.menuPick')}
          onPress={() => void pickContactText().then(find)}
          style={styles.link}
        />
      )}
    </View>
  );
}

function FoundRows({ user, value, onPick }: Found & Pick<PeoplePickerProps, 'onPick'>) {
  const t = useT();
  const name = user.name || t('mob.contacts.fallbackName');
  const person = { id: user.id, name, hue: hueOf(user.id) };
  return (
    <>
      <PersonRow person={person} onPress={() => onPick(person)} />
      <SaveToPhoneRow name={name} value={value} />
    </>
  );
}

const styles = StyleSheet.create({
  picker: { flexGrow: 1, flexShrink: 1, minHeight: 0 },
  // They scroll where they would leave the list no room, or where the keyboard would cover them.
  fields: { flexGrow: 0, flexShrink: 1, marginTop: -space.xs },
  // A scroll view would cut off the ring around a focused field at its top.
  ringRoom: { paddingTop: space.xs },
  // On a phone held sideways, the search field stands beside what is above it otherwise.
  line: { flexDirection: 'row', flexWrap: 'wrap' },
  half: { flexGrow: 1, flexBasis: 240, maxWidth: '100%' },
  above: {
    gap: space.sm,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
  field: { gap: space.xs, paddingHorizontal: GUTTER, paddingBottom: space.sm },
  link: { alignSelf: 'flex-start' },
  list: { flexGrow: 1, flexShrink: 1, flexBasis: 0 },
  // One person stays in view.
  roomyList: { minHeight: 56 },
});
