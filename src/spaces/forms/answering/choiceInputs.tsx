/** The inputs of questions that are answered by choosing, with their optional "Other". */
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { conditionValues } from '#/spaces/core/ops/questionRules';
import type { FormField } from '#/spaces/core/types';
import { conditionValueText } from '#/spaces/forms/answerDisplayText';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import type { Option } from '#/ui/choices/OptionList';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import type { InputProps } from './types';

/** Stands for "Other" in a dropdown. No option is empty. */
const OTHER = '';

/**
 * Values have to be of the type that the entry holds, because the chips compare them with `===`.
 * Ratings are therefore turned from text into numbers: "4" becomes the value 4 with the label "4
 * ★". The other kinds keep their text as the value and only have their label looked up.
 */
const optionsOf = (field: FormField): Option<string | number>[] =>
  conditionValues(field).map((value) =>
    field.kind === 'rating'
      ? { value: Number(value), label: `${value} ★` }
      : { value, label: conditionValueText(field, value) },
  );

/** Yes or no, a rating, or one of the options. An optional answer is cleared by a second press. */
export function SingleInput(props: InputProps) {
  // Each press hands onChange a whole new entry instead of a change to the old one, so a listed
  // value and an "Other" text are never both set. With `{ value: 4 }` chosen, pressing "Other"
  // gives `{ other: '' }`, and the 4 is gone.
  const { field, entry, invalid, onChange } = props;
  const t = useT();
  return (
    <>
      <ChipRow role="radiogroup" label={field.label}>
        {optionsOf(field).map(({ value, label }) => (
          <Chip
            key={value}
            role="radio"
            label={label}
            numberOfLines={0}
            invalid={invalid}
            on={entry.value === value}
            onPress={() => onChange(entry.value === value && !field.required ? {} : { value })}
          />
        ))}
        {field.other && (
          <Chip
            role="radio"
            label={t('mob.form.other')}
            invalid={invalid}
            on={entry.other !== undefined}
            onPress={() => onChange({ other: '' })}
          />
        )}
      </ChipRow>
      <OtherField {...props} />
    </>
  );
}

/**
 * Picks and the "Other" text live side by side in one entry here, so both handlers spread the old
 * entry and replace a single key. Without the spread, ticking an option would drop the typed text.
 */
export function MultiInput(props: InputProps) {
  const { field, entry, invalid, onChange } = props;
  const t = useT();
  // An unanswered question has no array yet and counts as no picks.
  const picks = Array.isArray(entry.value) ? entry.value : [];
  // An empty text still means that "Other" is ticked. Only undefined means that it is not.
  const hasOther = entry.other !== undefined;
  // Builds a new array and leaves the entry's own untouched. Picks stand in the order of pressing:
  // with a and b picked, pressing a gives [b], and pressing it again gives [b, a].
  const toggled = (option: string) =>
    picks.includes(option) ? picks.filter((pick) => pick !== option) : [...picks, option];
  return (
    <>
      <ChipRow role="group" label={field.label}>
        {field.options?.map((option) => (
          <Chip
            key={option}
            role="checkbox"
            label={option}
            numberOfLines={0}
            invalid={invalid}
            on={picks.includes(option)}
            onPress={() => onChange({ ...entry, value: toggled(option) })}
          />
        ))}
        {field.other && (
          <Chip
            role="checkbox"
            label={t('mob.form.other')}
            invalid={invalid}
            on={hasOther}
            onPress={() => onChange({ ...entry, other: hasOther ? undefined : '' })}
          />
        )}
      </ChipRow>
      <OtherField {...props} />
    </>
  );
}

export function DropdownInput(props: InputProps) {
  // What is left in `state` (invalid, open and onToggle) goes to the row unchanged.
  const { field, entry, onChange, ...state } = props;
  const t = useT();
  const other = field.other ? [{ value: OTHER, label: t('mob.form.other') }] : [];
  // The row knows a single value, so "Other" is translated both ways: an entry with an `other`
  // text shows as OTHER, and picking OTHER starts an empty text. Picking a listed option replaces
  // the entry and so discards that text.
  return (
    <>
      <PickRow
        {...state}
        hideLabel
        label={field.label}
        placeholder={t('mob.form.pick')}
        options={[...optionsOf(field), ...other]}
        value={entry.other === undefined ? entry.value : OTHER}
        onPick={(value) => onChange(value === OTHER ? { other: '' } : { value })}
      />
      <OtherField {...props} />
    </>
  );
}

/**
 * Shared by the three inputs above. Typing changes only `other`, which keeps the picks of a
 * multiple choice.
 */
function OtherField({ field, entry, invalid, onChange }: InputProps) {
  const t = useT();
  // The test is for undefined, not for an empty text, or the field would vanish as soon as it was
  // opened or emptied.
  if (entry.other === undefined) return null;
  return (
    <Field
      hideLabel
      // An earlier answer that is being edited must not take the focus and move the screen.
      autoFocus={entry.other === ''}
      label={`${field.label}: ${t('mob.form.other')}`}
      placeholder={t('mob.form.otherPlaceholder')}
      invalid={invalid}
      maxLength={LIMITS.textAnswer}
      value={entry.other}
      onChangeText={(other) => onChange({ ...entry, other })}
    />
  );
}
