/** Finds somebody by phone number, email or username, and starts a chat with them. */

import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { ContactsScreenProps } from '#/people/types';
import { useDelayedFocus } from '#/people/useDelayedFocus';
import { ErrorText, Label } from '#/ui/controls/texts';
import { SearchButton } from '#/ui/fields/SearchButton';
import { SearchField } from '#/ui/fields/SearchField';
import { GUTTER, space } from '#/ui/theme/tokens';
import { FoundPerson } from './FoundPerson';
import { usePersonSearch } from './usePersonSearch';

export interface FindByPhoneProps extends Pick<ContactsScreenProps, 'live' | 'onOpen'> {
  /** Takes the focus as soon as it is editable. Read when the block mounts. */
  focus?: boolean;
  /** A text to fill in and look up. Each new record counts, even with the same text. */
  prefill?: { text: string };
}

export function FindByPhone({ live, onOpen, focus, prefill }: FindByPhoneProps) {
  const t = useT();
  const { search, text, value, found, busy, error } = usePersonSearch();
  const field = useFocusOnArrival(focus, live !== undefined);
  const canSearch = value !== undefined && live !== undefined;
  const find = () => {
    if (live) void search.search(live.lookup);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: reconnecting must not repeat the search.
  useEffect(() => {
    if (!prefill) return;
    search.edit(prefill.text);
    find();
  }, [prefill]);
  return (
    <View style={styles.block}>
      <Label>{t('mob.contacts.findBy')}</Label>
      <SearchField
        ref={field}
        value={text}
        onChange={search.edit}
        onSubmitEditing={find}
        editable={live !== undefined}
        placeholder={t('mob.contacts.placeholder')}
        label={t('mob.contacts.inputLabel')}
        submitBehavior="submit"
        invalid={error !== undefined}
        end={
          canSearch ? (
            <SearchButton canSearch busy={busy} isSearching={busy && !found} onPress={find} />
          ) : undefined
        }
      />
      <ErrorText>{error}</ErrorText>
      {found && (
        <FoundPerson
          {...found}
          busy={busy}
          disabled={!live}
          onPress={() => live && search.start(live.createDirect, onOpen)}
        />
      )}
    </View>
  );
}

/** Focuses only once, also when the connection drops and returns. */
function useFocusOnArrival(focus: boolean | undefined, isEditable: boolean) {
  const [isWanted, setWanted] = useState(focus === true);
  return useDelayedFocus(isWanted && isEditable, () => setWanted(false));
}

const styles = StyleSheet.create({
  block: {
    gap: space.sm,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
});
