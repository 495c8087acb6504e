/** The limits of a question: a length, a range of values, a number of choices or of stars. */
import { StyleSheet } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { buildFields, type FieldDraft } from '#/spaces/core/forms/fieldDrafts';
import { RATING_SCALE } from '#/spaces/core/ops/limits';
import type { FieldKind } from '#/spaces/core/values/kinds';
import { limitHints } from '#/spaces/forms/answering/questionTexts';
import { Checkbox } from '#/ui/choices/Checkbox';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Row } from '#/ui/layout/stacks';

/**
 * Counts typed characters, not the size of the number.
 */
const LIMIT_LENGTH = 16;

const LENGTH_KEYS: Record<'min' | 'max', TextKey> = {
  min: 'mob.form.minLen',
  max: 'mob.form.maxLen',
};
/**
 * Kinds that are missing here, apart from `rating`, have no limits to edit.
 */
const LABEL_KEYS: Partial<Record<FieldKind, typeof LENGTH_KEYS>> = {
  text: LENGTH_KEYS,
  longtext: LENGTH_KEYS,
  number: { min: 'mob.form.minVal', max: 'mob.form.maxVal' },
  multi: { min: 'mob.form.minPick', max: 'mob.form.maxPick' },
};

/**
 * Both ends are included, hence the + 1: a scale from 3 to 5 would give "3", "4" and "5". They are
 * texts because a draft keeps its limits as typed.
 */
const STAR_COUNTS = Array.from({ length: RATING_SCALE.max - RATING_SCALE.min + 1 }, (_, index) =>
  String(RATING_SCALE.min + index),
);

export interface LimitsProps {
  draft: FieldDraft;
  onChange(change: Partial<FieldDraft>): void;
}

export function Limits({ draft, onChange }: LimitsProps) {
  const t = useT();
  const lang = useLocale();
  // A rating uses only `max`, chosen from chips. A blank one shows the default as chosen without
  // writing it to the draft; the draft changes only on a press.
  if (draft.kind === 'rating') {
    return (
      <ChipChoice
        label={t('mob.form.ratingMax')}
        options={STAR_COUNTS.map((value) => ({ value, label: value }))}
        value={draft.max.trim() || String(RATING_SCALE.default)}
        onChange={(max) => onChange({ max })}
      />
    );
  }
  const keys = LABEL_KEYS[draft.kind];
  if (!keys) return null;
  // Builds this question alone to learn how its typed limits are understood in the current
  // language. The problems found on the way are ignored here, since the form checks all its
  // questions together.
  const [field] = buildFields([draft], lang).fields;
  // `integer` is switched off for the hint because the checkbox below already says it. If no field
  // could be built, there is no hint.
  const hints = field ? limitHints({ ...field, integer: false }) : [];
  // The two inputs differ only in their key, so `[end]` makes each change its own limit and leave
  // the other alone.
  return (
    <>
      <Row style={styles.pair}>
        {(['min', 'max'] as const).map((end) => (
          <Field
            key={end}
            label={t(keys[end])}
            value={draft[end]}
            onChangeText={(text) => onChange({ [end]: text })}
            maxLength={LIMIT_LENGTH}
            keyboardType="numeric"
            style={styles.half}
          />
        ))}
      </Row>
      {/* Shows how the limits are read. */}
      {hints.length > 0 && <Muted>{hints}</Muted>}
      {draft.kind === 'number' && (
        <Checkbox
          label={t('mob.form.integer')}
          checked={draft.integer}
          onChange={(integer) => onChange({ integer })}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  pair: { alignItems: 'flex-end' },
  half: { flex: 1 },
});
