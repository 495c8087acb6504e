/** A field for the two-step password. */
import { useT } from '#/i18n/t';
import { Field, type FieldProps } from '#/ui/fields/Field';
import { MAX_PASSWORD } from './refusalText';

/** Asks for the current password, unless `label` and `autoComplete` say otherwise. */
export function PasswordField(props: Partial<FieldProps>) {
  const t = useT();
  return (
    <Field
      label={t('shared.twoStep.current')}
      secureTextEntry
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="current-password"
      maxLength={MAX_PASSWORD}
      {...props}
    />
  );
}
