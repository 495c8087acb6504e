/** Showing and typing the code of a backup or a transfer. */
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Label } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { MONO, radius, space } from '#/ui/theme/tokens';

/** Its first three groups, which fit on one line of a small phone with large text. */
const FIRST_LINE = /^(?:\w+-){3}/;

export function CodeBox({ label, code }: { label: string; code: string }) {
  const { c } = useTheme();
  // The phone would break the line within a group.
  const lines = useIsTextLarge() ? code.replace(FIRST_LINE, '$&\n') : code;
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <View style={[styles.box, { backgroundColor: c.inset }]}>
        <AppText selectable size="input" weight="600" style={styles.code}>
          {lines}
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
