/** Builds one custom block: its kind, its title, and the columns that feed it. */
import { keyIn, useT } from '#/i18n/t';
import type { DashboardBlock, ModuleField } from '#/net/types';
import {
  type BlockDraft,
  blockDraftOf,
  dashboardBlockKinds,
  dashboardSourceAvailable,
  dashboardSourceSlots,
  isSectorKind,
  MAX_TABLE_COLUMNS,
  makeDashboardBlock,
} from '#/spaces/modules/dashboards/blocks';
import {
  fieldOptions,
  fieldsOfKind,
  findField,
  maxLabelLength,
} from '#/spaces/modules/fields/moduleFields';
import { useUnsavedInput } from '#/spaces/modules/unsavedInput';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Label, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { Stack } from '#/ui/layout/stacks';
import { useKeptState } from '#/ui/overlays/keptState';
import { type Picker, useOpenPicker } from '#/ui/state/useOpenPicker';

export interface DashboardBlockBuilderProps {
  /** The module's fields, then the valid formula columns. */
  fields: readonly ModuleField[];
  /**
   * Absent for a new block, which then gets a new id and the label for adding instead of applying.
   */
  existing?: DashboardBlock;
  /**
   * Called only with a block that `makeDashboardBlock` accepted for the present fields.
   */
  onDone(block: DashboardBlock): void;
  onCancel(): void;
}

interface PartProps {
  draft: BlockDraft;
  fields: readonly ModuleField[];
  picker: Picker;
  /**
   * Merges the part into the draft of the current render, so one action should make one call with
   * everything that changes.
   */
  change(part: Partial<BlockDraft>): void;
}

/**
 * Edits a loose draft and derives the real block from it on each render. The draft may be
 * incomplete; `onDone` hands over the derived block, never the draft.
 */
export function DashboardBlockBuilder({
  fields,
  existing,
  onDone,
  onCancel,
}: DashboardBlockBuilderProps) {
  const t = useT();
  // Held in a state of its own, because `blockDraftOf` returns a new object each time, and for a
  // new block also a new id. Calling it again would give nothing to compare the draft with.
  const [first] = useKeptState('first draft', () => blockDraftOf(existing));
  const [draft, setDraft] = useKeptState('draft', () => first);
  // Compares objects, not contents. Both states start as the same object and `change` always makes
  // another, so text that is typed and then deleted still counts as unsaved.
  useUnsavedInput(draft !== first);
  const picker = useOpenPicker();
  const change = (part: Partial<BlockDraft>) => setDraft({ ...draft, ...part });
  const parts = { draft, fields, picker, change };
  const { kind } = draft;
  // The weight is remembered while another kind is tried, but only donuts and pies take one.
  const weightField = isSectorKind(kind) ? draft.weightField : undefined;
  // Undefined while something is missing or doesn't fit, which disables the confirming button. The
  // weight has to be taken out for other kinds, since `makeDashboardBlock` refuses a draft that
  // has one there.
  const block = makeDashboardBlock({ ...draft, weightField }, fields);
  // Tells fields that can't fill the kind from slots that aren't filled yet. A floor plan needs
  // four number fields and a text field; with three numbers the error shows, and with enough
  // fields but an empty slot the help text does.
  const hasSources = dashboardSourceAvailable(kind, fields);
  // Picking another kind clears the columns, as the same position means something else there: the
  // first is a number for a bar but a choice for a pie. Picking the current kind again changes
  // nothing.
  return (
    <Stack>
      <PickRow
        label={t('shared.modules.builderVisual')}
        options={dashboardBlockKinds.map((value) => ({
          value,
          label: t(`shared.modules.builder.kind.${value}`),
        }))}
        value={kind}
        onPick={(picked) => picked === kind || change({ kind: picked, columns: [] })}
        {...picker('kind')}
      />
      <Muted>{t(`shared.modules.builder.hint.${kind}`)}</Muted>
      {!hasSources && <ErrorText>{t('shared.modules.builder.missing')}</ErrorText>}
      <Field
        label={t('shared.modules.builderTitle')}
        value={draft.title}
        maxLength={maxLabelLength}
        onChangeText={(title) => change({ title })}
      />
      {kind === 'table' ? <TableColumns {...parts} /> : <Sources {...parts} />}
      {isSectorKind(kind) && <Weight {...parts} />}
      {kind === 'metric' && !!draft.columns[0] && <Aggregate {...parts} />}
      {hasSources && !block && <Muted>{t('shared.modules.builderHelp')}</Muted>}
      <ButtonRow>
        <Button
          size="sm"
          label={t(existing ? 'shared.modules.builderApply' : 'shared.modules.builderAdd')}
          disabled={!block}
          onPress={() => block && onDone(block)}
        />
        <Button
          size="sm"
          variant="ghost"
          label={t('shared.modules.layoutCancel')}
          onPress={onCancel}
        />
      </ButtonRow>
    </Stack>
  );
}

function TableColumns({ draft: { columns }, fields, change }: PartProps) {
  const label = useT()('shared.modules.builderTable');
  // A newly chosen column goes to the end, so the table's columns follow the order of choosing,
  // not that of the fields. At the limit only the chosen chips stay enabled, so one can still be
  // given up.
  const toggle = (id: string) =>
    change({
      columns: columns.includes(id) ? columns.filter((one) => one !== id) : [...columns, id],
    });
  return (
    <Stack gap="xxs">
      <Label>{label}</Label>
      <ChipRow role="group" label={label}>
        {fields.map((field) => (
          <Chip
            key={field.id}
            role="checkbox"
            label={field.label}
            on={columns.includes(field.id)}
            disabled={!columns.includes(field.id) && columns.length >= MAX_TABLE_COLUMNS}
            onPress={() => toggle(field.id)}
          />
        ))}
      </ChipRow>
    </Stack>
  );
}

function Sources({ draft, fields, picker, change }: PartProps) {
  const t = useT();
  const slots = dashboardSourceSlots[draft.kind];
  // Padded to one entry per slot, because a new draft has none and a stored block leaves out empty
  // optional slots. `with` below would throw for a position past the end.
  const chosen = slots.map((_, at) => draft.columns[at] ?? '');
  return slots.map(({ label, kind, optional }, at) => {
    // A metric without a field is a plain count, so its empty choice is worded differently from
    // that of other optional slots.
    const optionalKey =
      draft.kind === 'metric' ? 'shared.modules.builderCount' : 'shared.modules.builderNone';
    const none = { value: '', label: t(optional ? optionalKey : 'shared.modules.builderChoose') };
    // Leaves out fields that other slots hold, since a block with the same id twice is refused.
    // The slot's own field stays in, or its current value would be missing from the options.
    const free = fieldsOfKind(fields, kind).filter(
      ({ id }) => id === chosen[at] || !chosen.includes(id),
    );
    // The shown name is looked up among all fields, not just the free ones, so a chosen field
    // whose kind has changed since still appears by name.
    return (
      <PickRow
        key={label}
        label={t(keyIn('shared.modules.builder.source', label))}
        options={[none, ...fieldOptions(free)]}
        value={chosen[at]}
        valueLabel={findField(fields, chosen[at])?.label ?? none.label}
        onPick={(id) => change({ columns: chosen.with(at, id) })}
        {...picker(label)}
      />
    );
  });
}

function Weight({ draft: { weightField }, fields, picker, change }: PartProps) {
  const t = useT();
  const numbers = fieldsOfKind(fields, 'number');
  // With a weight already set the row stays even if no number field is left, so that the weight
  // can be cleared.
  if (numbers.length === 0 && !weightField) return null;
  // Its empty value becomes undefined when picked, which makes each entry count the same.
  const byCount = { value: '', label: t('shared.modules.weightCount') };
  const bySum = numbers.map(({ id, label }) => ({
    value: id,
    label: t('shared.modules.weightSource', { field: label }),
  }));
  return (
    <PickRow
      label={t('shared.modules.weight')}
      options={[byCount, ...bySum]}
      value={weightField ?? ''}
      valueLabel={findField(numbers, weightField)?.label ?? byCount.label}
      onPick={(id) => change({ weightField: id || undefined })}
      {...picker('weight')}
    />
  );
}

/**
 * Anything but 'sum' shows as the first choice, and picking that removes the member instead of
 * storing a second value.
 */
function Aggregate({ draft: { aggregate }, change }: PartProps) {
  const t = useT();
  return (
    <ChipRow role="radiogroup">
      <Chip
        role="radio"
        label={t('shared.modules.builderLatest')}
        on={aggregate !== 'sum'}
        onPress={() => change({ aggregate: undefined })}
      />
      <Chip
        role="radio"
        label={t('shared.modules.builderSum')}
        numberOfLines={0}
        on={aggregate === 'sum'}
        onPress={() => change({ aggregate: 'sum' })}
      />
    </ChipRow>
  );
}
