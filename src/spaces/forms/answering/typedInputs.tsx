/** The inputs of questions that are answered by typing or with a date. */
import { typedTime } from '#/engine/schedule/scheduleRules';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { longestText } from '#/spaces/core/forms/answerProblem';
import type { FormField } from '#/spaces/core/types';
import { DateField } from '#/spaces/kit/DateField';
import { NumberField } from '#/spaces/kit/NumberField';
import { Field, type FieldProps } from '#/ui/fields/Field';
import type { InputProps } from './types';

/**
 * Everything besides the two members below is passed on to the input as an ordinary prop.
 */
interface Typing extends Partial<FieldProps> {
  placeholderKey?: TextKey;
  /** Applied to the text after each keystroke. */
  tidy?(text: string): string;
}

/**
 * For answers in which a changed capital or a corrected word would be an error.
 */
const VERBATIM: Typing = {
  autoCapitalize: 'none',
  autoCorrect: false,
  // Runs on each keystroke, so a blank at either end never reaches the entry.
  tidy: (text) => text.trim(),
};

function typingFor(field: FormField): Typing {
  switch (field.kind) {
    case 'number':
      // The plain digit pad is used only for whole numbers whose minimum isn't negative. A missing
      // minimum counts as 0, while a minimum of -5 leads to `numeric`.
      return {
        placeholderKey: 'mob.form.numberPlaceholder',
        keyboardType: field.integer && (field.min ?? 0) >= 0 ? 'number-pad' : 'numeric',
      };
    case 'time':
      return {
        placeholderKey: 'mob.form.timePlaceholder',
        keyboardType: 'number-pad',
        maxLength: 5,
        tidy: typedTime,
      };
    case 'email':
      return {
        ...VERBATIM,
        placeholderKey: 'mob.form.emailPlaceholder',
        keyboardType: 'email-address',
        maxLength: 254,
      };
    // The own `tidy` must stay after the spread. Placed before it, the one from VERBATIM would
    // win.
    case 'phone':
      return {
        ...VERBATIM,
        placeholderKey: 'mob.form.phonePlaceholder',
        keyboardType: 'phone-pad',
        maxLength: 20,
        // A blank at the end may be followed by more digits.
        tidy: (text) => text.trimStart(),
      };
    case 'url':
      return {
        ...VERBATIM,
        placeholderKey: 'mob.form.urlPlaceholder',
        keyboardType: 'url',
        maxLength: 500,
      };
    default:
      // Only `longtext` gets several lines. The other kinds that end up here share the single line
      // and take their length from the question.
      return { multiline: field.kind === 'longtext', maxLength: longestText(field) };
  }
}

export function TypedInput({ field, entry, invalid, onChange }: InputProps) {
  const t = useT();
  // `placeholderKey` and `tidy` are taken out because the input doesn't know them. The props
  // written after the spread win over those from `typingFor`.
  const { placeholderKey, tidy, ...input } = typingFor(field);
  // Both components are given the same props, so the kind of the question decides only which one
  // is rendered.
  const Input = field.kind === 'number' ? NumberField : Field;
  return (
    <Input
      {...input}
      hideLabel
      label={field.label}
      placeholder={placeholderKey && t(placeholderKey)}
      invalid={invalid}
      value={String(entry.value ?? '')}
      onChangeText={(text) => onChange({ value: tidy ? tidy(text) : text })}
    />
  );
}

/**
 * Clearing gives an empty entry, not an empty value, and is offered only when the question is
 * optional.
 */
export function DateInput({ field, entry, onChange, ...state }: InputProps) {
  return (
    <DateField
      {...state}
      hideLabel
      label={field.label}
      value={String(entry.value ?? '')}
      onChange={(value) => onChange({ value })}
      onClear={field.required ? undefined : () => onChange({})}
    />
  );
}
