/** The option fields of a new poll, with the buttons that add and remove one. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { MAX_POLL_OPTION, MAX_POLL_OPTIONS, MIN_POLL_OPTIONS } from '#/model/bodies/pollBody';
import { codePointCount } from '#/model/chats/limits';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { Label } from '#/ui/controls/texts';
import { LengthCounter } from '#/ui/fields/FieldLabel';
import { TextField } from '#/ui/fields/TextField';
import { Stack } from '#/ui/layout/stacks';

/**
 * Draws one text field per entry of a list that the parent owns, and keeps no state of its own.
 * Typing, removing and adding each build a new array and hand it to `onChange`; the fields change
 * once the parent renders with that array. Because the buttons appear only between
 * `MIN_POLL_OPTIONS` and `MAX_POLL_OPTIONS`, a list that starts within these limits stays within
 * them.
 */
interface OptionFieldsProps {
  options: string[];
  /**
   * Receives the whole new list, not the entry that changed. The list in `options` is never
   * mutated, so the parent can keep it as state.
   */
  onChange(options: string[]): void;
}

/**
 * A field belongs to a position, not to a text. Removing index 1 from ['a', 'b', 'c'] gives ['a',
 * 'c']: the second field then shows 'c' and the third one unmounts. An added option is an empty
 * string at the end, so the fields before it keep their positions.
 */
export function OptionFields({ options, onChange }: OptionFieldsProps) {
  const t = useT();
  return (
    <Stack gap="sm">
      <Label>{t('mob.poll.options')}</Label>
      {options.map((option, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the fields are controlled and named by position.
        <View key={index} style={styles.option}>
          <TextField
            // Only a field that the user has just added mounts at these positions.
            autoFocus={index >= MIN_POLL_OPTIONS}
            aria-label={t('shared.poll.option', { n: index + 1 })}
            placeholder={t('shared.poll.option', { n: index + 1 })}
            value={option}
            onChangeText={(text) => onChange(options.with(index, text))}
            maxLength={MAX_POLL_OPTION}
            style={styles.field}
            end={
              options.length > MIN_POLL_OPTIONS ? (
                <IconButton
                  icon="close"
                  size={18}
                  label={t('shared.poll.removeOption', { n: index + 1 })}
                  onPress={() => onChange(options.toSpliced(index, 1))}
                />
              ) : undefined
            }
          />
          <LengthCounter n={codePointCount(option)} max={MAX_POLL_OPTION} />
        </View>
      ))}
      {options.length < MAX_POLL_OPTIONS && (
        <View style={styles.add}>
          <TextButton
            icon="plus"
            label={t('shared.poll.addOption')}
            onPress={() => onChange([...options, ''])}
          />
        </View>
      )}
    </Stack>
  );
}

const styles = StyleSheet.create({
  option: { alignItems: 'flex-end' },
  field: { alignSelf: 'stretch' },
  add: { alignItems: 'flex-start' },
});
