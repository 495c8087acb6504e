/** Finds somebody by phone number, email or username, and begins the chat with them. */

import { useEffect, useRef } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { ContactsScreenProps } from '#/people/types';
import { ErrorText, Label } from '#/ui/controls/texts';
import { SearchButton } from '#/ui/fields/SearchButton';
import { TextField } from '#/ui/fields/TextField';
import { GUTTER, space } from '#/ui/theme/tokens';
import { FoundPerson } from './FoundPerson';
import { usePersonSearch } from './usePersonSearch';

export interface FindByPhoneProps extends Pick<ContactsScreenProps, 'live' | 'onOpen'> {
  /** Takes the focus on arrival. */
  focus?: boolean;
}

/** The screen stands still by then; a keyboard that opens earlier makes it jump. */
const FOCUS_AFTER_MS = 350;

export function FindByPhone({ live, onOpen, focus }: FindByPhoneProps) {
  const t = useT();
  const { search, text, value, found, busy, error } = usePersonSearch();
  const field = useFocusOnArrival(focus, live !== undefined);
  const find = () => {
    if (live) void search.search(live.lookup);
  };
  return (
    <View style={styles.block}>
      <Label>{t('mob.contacts.findBy')}</Label>
      <TextField
        ref={field}
        value={text}
        onChangeText={search.edit}
        onSubmitEditing={find}
        editable={live !== undefined}
        placeholder={t('mob.contacts.placeholder')}
        aria-label={t('mob.contacts.inputLabel')}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        submitBehavior="submit"
        invalid={error !== undefined}
        end={
          <SearchButton
            canSearch={value !== undefined && live !== undefined}
            busy={busy}
            isSearching={busy && !found}
            onPress={find}
          />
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

/** Once, as soon as the field can be written in. */
function useFocusOnArrival(focus: boolean | undefined, isReady: boolean) {
  const field = useRef<TextInput>(null);
  const isWanted = useRef(focus);
  useEffect(() => {
    if (!isWanted.current || !isReady) return undefined;
    const timer = setTimeout(() => {
      isWanted.current = false;
      field.current?.focus();
    }, FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isReady]);
  return field;
}

const styles = StyleSheet.create({
  block: {
    gap: space.sm,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
});
