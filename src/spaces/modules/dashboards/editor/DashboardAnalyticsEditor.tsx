/** Chooses the date that a dashboard goes by, and edits its formula columns. */
import { newMessageId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type {
  DashboardBlock,
  DashboardCalculation,
  DashboardLayout,
  ModuleField,
} from '#/net/types';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import { dashboardFieldDependencies } from '#/spaces/modules/dashboards/blocks';
import { maxDashboardCalculations } from '#/spaces/modules/dashboards/figures/calculations';
import { dashboardDateGroups } from '#/spaces/modules/dashboards/figures/timeline';
import { fieldOptions, fieldsOfKind, maxLabelLength } from '#/spaces/modules/fields/moduleFields';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { Section } from '#/ui/layout/Section';
import { Divider, Stack } from '#/ui/layout/stacks';
import { type Picker, useOpenPicker } from '#/ui/state/useOpenPicker';

/**
 * The order in which the picker offers them. Each value also ends a text key, so a new one needs
 * its own text.
 */
const OPERATIONS = ['subtract', 'add'] as const;

export interface DashboardAnalyticsEditorProps {
  layout: DashboardLayout;
  /** The module's own; a formula is never the source of another. */
  fields: readonly ModuleField[];
  /**
   * Read only to find out which formulas are in use and so can't be removed.
   */
  blocks: readonly DashboardBlock[];
  /**
   * Receives a complete new layout, built from the one in `layout`, so members that aren't edited
   * here survive.
   */
  onChange(layout: DashboardLayout): void;
}

/**
 * `right` falls back to `left` when undefined is passed, which happens if the module has just one
 * number field. With only `cost`, the new formula starts as cost minus cost, and both sides hold a
 * valid id from the start.
 */
const newCalculation = (left: ModuleField, right = left): DashboardCalculation => ({
  id: `calc_${newMessageId()}`,
  label: '',
  left: left.id,
  operation: 'subtract',
  right: right.id,
});

export function DashboardAnalyticsEditor(props: DashboardAnalyticsEditorProps) {
  const { layout, fields, blocks, onChange } = props;
  // The default covers an absent list but not null, so a layout must have its null members removed
  // before it gets here.
  const { calculations = [], dateField } = layout;
  const t = useT();
  const picker = useOpenPicker();
  // Taken from the module's own fields, which is what keeps formulas out of each other's sources.
  const numbers = fieldsOfKind(fields, 'number');
  // Without a first number field there is nothing to calculate with, and the add button isn't
  // drawn. The second may be undefined.
  const [first, second] = numbers;
  // Blocks refer to formula columns by id just as they do to fields, so looking up a calculation's
  // id here tells whether a block uses it.
  const used = dashboardFieldDependencies(blocks);
  // The callers build `next` with `with`, `toSpliced` or a spread, all of which copy, so the list
  // in the current layout is never changed in place.
  const setCalculations = (next: DashboardCalculation[]) =>
    onChange({ ...layout, calculations: next });
  // Starts open when there is already a date field or a formula, so existing choices aren't
  // hidden.
  return (
    <Section
      title={t('shared.modules.analyticsTitle')}
      defaultOpen={!!dateField || calculations.length > 0}
    >
      <Muted>{t('shared.modules.analyticsHelp')}</Muted>
      <DateSource {...props} picker={picker} />
      {calculations.map((calculation, at) => (
        <Formula
          key={calculation.id}
          {...{ calculation, numbers, picker }}
          isUsed={used.has(calculation.id)}
          onChange={(part) => setCalculations(calculations.with(at, { ...calculation, ...part }))}
          onRemove={() => setCalculations(calculations.toSpliced(at, 1))}
        />
      ))}
      {first && (
        <Button
          size="sm"
          variant="secondary"
          icon="plus"
          label={t('shared.modules.calculationAdd')}
          disabled={calculations.length >= maxDashboardCalculations}
          onPress={() => setCalculations([...calculations, newCalculation(first, second)])}
        />
      )}
    </Section>
  );
}

/**
 * Picks the date field and, once there is one, how its dates are grouped.
 */
function DateSource(props: DashboardAnalyticsEditorProps & { picker: Picker }) {
  const { layout, fields, onChange, picker } = props;
  const t = useT();
  // The empty value stands for no date field, in which case entries go by the day on which they
  // arrived.
  const received = { value: '', label: t('shared.modules.receiveDate') };
  // Both members change in one step. Any picked field sets the grouping back to 'day', even if it
  // was another before, and the empty choice clears both, so that no grouping is left without its
  // field.
  return (
    <>
      <PickRow
        label={t('shared.modules.dateField')}
        options={[received, ...fieldOptions(fieldsOfKind(fields, 'date'))]}
        value={layout.dateField ?? ''}
        onPick={(id) =>
          onChange({ ...layout, dateField: id || undefined, dateGroup: id ? 'day' : undefined })
        }
        {...picker('dateField')}
      />
      {!!layout.dateField && (
        <PickRow
          label={t('shared.modules.dateGroup')}
          options={dashboardDateGroups.map((value) => ({
            value,
            label: t(`shared.modules.dateGroup.${value}`),
          }))}
          value={layout.dateGroup ?? 'day'}
          onPick={(dateGroup) => onChange({ ...layout, dateGroup })}
          {...picker('dateGroup')}
        />
      )}
    </>
  );
}

interface FormulaProps {
  calculation: DashboardCalculation;
  numbers: ModuleField[];
  /**
   * Replaces the remove button with a note, because removing the formula would leave a block with
   * a source that no longer exists.
   */
  isUsed: boolean;
  /**
   * One picker serves the date rows and all formulas, so every row needs a key of its own.
   */
  picker: Picker;
  /**
   * Takes only the changed members; the parent merges them into the calculation at its place in
   * the list.
   */
  onChange(part: Partial<DashboardCalculation>): void;
  onRemove(): void;
}

function Formula({ calculation, numbers, isUsed, picker, onChange, onRemove }: FormulaProps) {
  const { id, label, operation } = calculation;
  const t = useT();
  // Draws the row for one operand. `side` names both the member to read and the one to change:
  // picking `cost` on the left sends { left: 'cost' }. With the calculation's id in it, the key
  // stays distinct between formulas.
  const source = (side: 'left' | 'right', name: string) => (
    <PickRow
      label={name}
      options={fieldOptions(numbers)}
      value={calculation[side]}
      onPick={(fieldId) => onChange({ [side]: fieldId })}
      {...picker(`${id} ${side}`)}
    />
  );
  // An operation other than 'add' shows as 'subtract', but nothing is written until the user
  // picks. The remove button gets its question only if the formula has a name; one still unnamed
  // passes undefined.
  return (
    <Stack>
      <Divider />
      <Field
        label={t('shared.modules.calculationName')}
        value={label}
        maxLength={maxLabelLength}
        onChangeText={(text) => onChange({ label: text })}
      />
      {source('left', t('shared.modules.calculationLeft'))}
      <PickRow<typeof operation>
        label={t('shared.modules.calculationOperation')}
        options={OPERATIONS.map((value) => ({
          value,
          label: t(`shared.modules.calculationOperation.${value}`),
        }))}
        value={operation === 'add' ? 'add' : 'subtract'}
        onPick={(picked) => onChange({ operation: picked })}
        {...picker(`${id} operation`)}
      />
      {source('right', t('shared.modules.calculationRight'))}
      {isUsed ? (
        <Muted>{t('shared.modules.calculationInUse')}</Muted>
      ) : (
        <ConfirmButton
          destructive
          variant="danger-ghost"
          label={t('shared.modules.calculationRemove')}
          question={label ? t('shared.modules.calculationRemoveConfirm') : undefined}
          onPress={onRemove}
        />
      )}
    </Stack>
  );
}
