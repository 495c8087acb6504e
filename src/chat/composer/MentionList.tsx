/** Suggests the members whose names match the mention that is being typed. */

import { ScrollView, StyleSheet } from 'react-native';
import { useChatState, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { keepFocus } from '#/ui/controls/keepFocus';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { suggestionsFor } from './composerField';

/**
 * A tap passes the person to composing.mention, which looks up the typed mention again in the
 * current state, replaces it with the name and returns the focus to the field. Taps have to
 * persist here, or with the keyboard open the first tap would just close it.
 */
export function MentionList() {
  const { composing, props } = useChatView();
  const t = useT();
  const { c } = useTheme();
  // Text and cursor are both needed, since the mention is looked for at the cursor. Typing stores
  // them in one patch, so they belong together.
  const text = useChatState((now) => now.text);
  const cursor = useChatState((now) => now.cursor);
  const people = suggestionsFor(props().chat, { text, cursor });
  // Also the case in chats that aren't live groups, for which suggestionsFor returns an empty
  // list.
  if (people.length === 0) return null;
  return (
    <ScrollView
      role="group"
      accessibilityLabel={t('shared.mention.list')}
      keyboardShouldPersistTaps="always"
      style={[styles.list, { backgroundColor: c.surface, borderColor: c['line-strong'] }]}
    >
      {people.map((person) => (
        <Tap
          {...keepFocus}
          key={person.id}
          role="button"
          onPress={() => composing.mention(person)}
          style={styles.person}
        >
          <AppText size="input">{`@${person.name.trim()}`}</AppText>
        </Tap>
      ))}
    </ScrollView>
  );
}

/**
 * Without flexGrow 0 the list could stretch beyond its rows. The maximum of 176 is four rows of
 * 44; longer lists scroll.
 */
const styles = StyleSheet.create({
  list: {
    flexGrow: 0,
    maxHeight: 176,
    marginBottom: space.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.lg,
  },
  person: { minHeight: 44, justifyContent: 'center', paddingHorizontal: space.lg },
});
