/** The search field above a list, with a clear button. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { escapeKey } from '#/ui/overlays/escapeKey';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { TextField, type TextFieldProps } from './TextField';

/**
 * What a caller may pass through to the box. These are spread before the fixed props, so the
 * search settings below can't be overridden.
 */
type InputProps = 'editable' | 'invalid' | 'end' | 'onSubmitEditing' | 'submitBehavior' | 'ref';

export interface SearchFieldProps extends Pick<TextFieldProps, InputProps> {
  value: string;
  onChange(text: string): void;
  placeholder: string;
  /** For screen readers; defaults to the placeholder. */
  label?: string;
  clearLabel?: string;
}

export function SearchField(props: SearchFieldProps) {
  // `clearLabel` is taken out so that it doesn't reach `TextField` in `input`; its default needs
  // `t`, so it is resolved below.
  const { value, onChange, placeholder, label = placeholder, clearLabel: _, end, ...input } = props;
  const t = useT();
  const clearLabel = props.clearLabel ?? t('mob.inbox.clearSearch');
  const { c } = useTheme();
  // Shared by Escape and the clear button. The result tells the key handler whether there was text
  // to clear: true for "abc", false for "". `value` is this render's prop, so calling `onChange`
  // first doesn't alter the answer.
  const clear = () => {
    onChange('');
    return value !== '';
  };
  return (
    <TextField
      {...escapeKey(clear)}
      {...input}
      value={value}
      onChangeText={onChange}
      placeholder={placeholder}
      aria-label={label}
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      style={[styles.field, { backgroundColor: c.inset }]}
      inputStyle={styles.input}
      start={
        <View style={styles.icon}>
          <Icon name="search" size={19} color={c['fg-3']} />
        </View>
      }
      end={
        end ??
        (value ? (
          <IconButton icon="close" size={18} label={clearLabel} onPress={clear} />
        ) : undefined)
      }
    />
  );
}

/**
 * `TextField` applies this style after its own edge colour, so the border stays transparent and
 * focus shows as the ring around the box.
 */
const styles = StyleSheet.create({
  field: { minHeight: 46, borderColor: 'transparent' },
  input: { paddingVertical: space.sm },
  icon: { width: 42, alignItems: 'center' },
});
