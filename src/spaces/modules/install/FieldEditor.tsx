/** Edits the answer fields of a module that is about to be installed. */
import { useT } from '#/i18n/t';
import {
  type ModuleFieldDraft,
  maxLabelLength,
  maxModuleFields,
  moduleFieldKinds,
  newModuleField,
} from '#/spaces/modules/fields/moduleFields';
import { Checkbox } from '#/ui/choices/Checkbox';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Button } from '#/ui/controls/Button';
import { Detail, Heading, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';

/** Ten choices of 60 characters, each on its own line. */
const MAX_OPTION_TEXT = 610;

export interface FieldEditorProps {
  /**
   * The order of this list is the order of the built fields. The parent owns it, and the editor
   * keeps no copy.
   */
  drafts: ModuleFieldDraft[];
  /**
   * Gets the complete new list. It is a new array each time, because the install form recognizes
   * edited fields by comparing the array with the first one.
   */
  onChange(drafts: ModuleFieldDraft[]): void;
  /** The fields that the dashboard uses, with whether their kind is fixed. */
  dashboardUses: ReadonlyMap<string, boolean>;
  busy: boolean;
}

/**
 * A field's entry in `dashboardUses` has three cases. If it is absent, the field can be changed
 * and removed; with false its kind can still be changed, but it can't be removed; with true both
 * are locked. Hence `has` decides about removal and `get` about the kind.
 */
export function FieldEditor({ drafts, onChange, dashboardUses, busy }: FieldEditorProps) {
  const t = useT();
  // Cards are keyed by the draft's id, which edits leave alone, so removing the second of three
  // fields doesn't move the third one's input state to another card. The add button is what keeps
  // the limit of 12 fields: buildModuleFields doesn't count them.
  return (
    <Stack>
      <Stack gap="xxs">
        <Heading size="small">{t('shared.modules.formFields')}</Heading>
        <Muted>{t('shared.modules.formFieldsHelp')}</Muted>
      </Stack>
      {drafts.map((draft, at) => (
        <FieldCard
          key={draft.id}
          draft={draft}
          isKindFixed={!!dashboardUses.get(draft.id)}
          onChange={(part) => onChange(drafts.with(at, { ...draft, ...part }))}
          onRemove={
            dashboardUses.has(draft.id) ? undefined : () => onChange(drafts.toSpliced(at, 1))
          }
        />
      ))}
      <Button
        variant="secondary"
        icon="plus"
        label={t('shared.modules.addField')}
        disabled={busy || drafts.length >= maxModuleFields}
        onPress={() => onChange([...drafts, newModuleField()])}
      />
    </Stack>
  );
}

interface FieldCardProps {
  draft: ModuleFieldDraft;
  isKindFixed: boolean;
  /**
   * Takes just the changed members; FieldEditor lays them over the draft and keeps the rest.
   */
  onChange(part: Partial<ModuleFieldDraft>): void;
  /**
   * Absent when the dashboard uses the field. The card then shows the reason in place of the
   * button.
   */
  onRemove?(): void;
}

function FieldCard(props: FieldCardProps) {
  const { draft, onChange, onRemove } = props;
  const t = useT();
  // The option lines are hidden, not cleared, when the kind changes. Going from choice to text and
  // back brings them back, and buildField drops them for every kind but choice.
  return (
    <Card>
      <Field
        label={t('shared.modules.fieldName')}
        value={draft.label}
        maxLength={maxLabelLength}
        onChangeText={(label) => onChange({ label })}
      />
      <KindChoice {...props} />
      {draft.kind === 'choice' && (
        <Field
          multiline
          label={t('shared.modules.fieldOptions')}
          value={draft.optionLines}
          maxLength={MAX_OPTION_TEXT}
          onChangeText={(optionLines) => onChange({ optionLines })}
        />
      )}
      <Checkbox
        label={t('shared.modules.fieldRequired')}
        checked={draft.required}
        onChange={(required) => onChange({ required })}
      />
      {onRemove ? (
        <Button
          size="sm"
          variant="danger-ghost"
          icon="trash"
          label={t('shared.modules.removeField')}
          onPress={onRemove}
        />
      ) : (
        <Muted>{t('shared.modules.dashboardFieldUsed')}</Muted>
      )}
    </Card>
  );
}

/**
 * Each kind in moduleFieldKinds needs a text under `shared.modules.field.`, both for its chip and
 * for the fixed display.
 */
function KindChoice({ draft, isKindFixed, onChange }: FieldCardProps) {
  const t = useT();
  const label = t('shared.modules.fieldKind');
  // The kind is still shown when it is fixed, as plain text, so that the owner can see what the
  // dashboard relies on.
  if (isKindFixed) return <Detail label={label} value={t(`shared.modules.field.${draft.kind}`)} />;
  return (
    <ChipChoice
      label={label}
      options={moduleFieldKinds.map((value) => ({
        value,
        label: t(`shared.modules.field.${value}`),
      }))}
      value={draft.kind}
      onChange={(kind) => onChange({ kind })}
    />
  );
}
