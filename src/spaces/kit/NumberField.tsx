/** A field for a number that may have decimals. Below it stands how the typed text is read. */
import { useLocale } from '#/i18n/locale';
import { numberText, readNumber } from '#/spaces/core/values/numbers';
import { Field, type FieldProps } from '#/ui/fields/Field';

export function NumberField({ hint, ...field }: FieldProps) {
  const lang = useLocale();
  const number = readNumber(field.value ?? '', lang);
  return (
    <Field
      keyboardType="numeric"
      {...field}
      hint={number === undefined ? hint : `= ${numberText(number, lang)}`}
    />
  );
}
