/** Showing and typing the code of a backup or a transfer. */
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Label } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { MONO, radius, space } from '#/ui/theme/tokens';

export function CodeBox({ label, code }: { label: string; code: string }) {
  const { c } = useTheme();
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <View style={[styles.box, { backgroundColor: c.inset }]}>
        <AppText selectable size="input" weight="600" style={styles.code}>
          {code}
        </AppText>
      </View>
    </Stack>
  );
}

interface CodeFieldProps {
  label: string;
  value: string;
  onChangeText(text: string): void;
}

export const CodeField = (props: CodeFieldProps) => (
  <Field
    {...props}
    mono
    multiline
    placeholder="XXXXX-XXXXX-XXXXX-XXXXX-XXXXX"
    autoCapitalize="characters"
    autoComplete="off"
    spellCheck={false}
  />
);

const styles = StyleSheet.create({
  box: { borderRadius: radius.md, paddingVertical: space.lg, paddingHorizontal: space.xs },
  code: { fontFamily: MONO, textAlign: 'center' },
});
