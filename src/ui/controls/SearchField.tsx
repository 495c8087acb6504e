/** The quiet search field above a list, with a button that empties it. */
import { StyleSheet, type TextInput, View } from 'react-native';
import { escapeKey } from '#/ui/overlays/escapeKey';
import { useTheme } from '#/ui/theme/theme';
import { Icon } from './Icon';
import { IconButton } from './IconButton';
import { TextField } from './TextField';

export interface SearchFieldProps {
  value: string;
  onChange(text: string): void;
  placeholder: string;
  label: string;
  clearLabel: string;
  ref?: React.Ref<TextInput>;
}

/**
 * The text lives in the parent: typing and clearing both go through onChange, and the field shows
 * whatever value comes back. The clear button exists only while there is text.
 */
export function SearchField(props: SearchFieldProps) {
  const { value, onChange, placeholder, label, clearLabel, ref } = props;
  const { c } = useTheme();
  // Shared by the Escape handling and the clear button. The result says whether there was text to
  // remove: 'abc' gives true, '' gives false. It is right even after onChange, because value is
  // still the one from this render.
  const clear = () => {
    onChange('');
    return value !== '';
  };
  return (
    <TextField
      {...escapeKey(clear)}
      ref={ref}
      value={value}
      onChangeText={onChange}
      placeholder={placeholder}
      aria-label={label}
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      style={[styles.field, { backgroundColor: c['surface-2'] }]}
      inputStyle={styles.input}
      start={
        <View style={styles.icon}>
          <Icon name="search" size={19} color={c['fg-3']} />
        </View>
      }
      end={
        value ? <IconButton icon="close" size={18} label={clearLabel} onPress={clear} /> : undefined
      }
    />
  );
}

const styles = StyleSheet.create({
  field: { minHeight: 46, borderColor: 'transparent' },
  input: { paddingVertical: 9 },
  icon: { width: 42, alignItems: 'center' },
});
