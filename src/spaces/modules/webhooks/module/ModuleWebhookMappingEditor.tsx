/** Maps the paths of a sample payload to a module's fields, and previews the result. */
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { ModuleField, WebhookMapping } from '#/net/types';
import { answerShown, getModuleAnswer } from '#/spaces/modules/fields/moduleAnswers';
import { DASH } from '#/spaces/modules/moduleFormats';
import { useUnsavedInput } from '#/spaces/modules/unsavedInput';
import type { WebhookPayloadPath } from '#/spaces/modules/webhooks/payloadPaths';
import { SampleField } from '#/spaces/modules/webhooks/SampleField';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Detail, ErrorText, Heading } from '#/ui/controls/texts';
import { PickRow } from '#/ui/fields/PickRow';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { useOpenPicker } from '#/ui/state/useOpenPicker';
import {
  type MappingPreview,
  type MappingSource,
  useModuleWebhookMapping,
} from './useModuleWebhookMapping';
import { eventIdPaths, mappedPath } from './webhookMapping';

export interface ModuleWebhookMappingEditorProps extends MappingSource {
  disabled: boolean;
  /**
   * Gets the mapping alone; the sample and the previewed answers stay in the editor.
   */
  onSave(mapping: WebhookMapping): void;
  onClose(): void;
}

/**
 * Data runs from the pasted sample to its paths, from there into the pick rows, and then through
 * the preview to the save button. The hook holds the state, and this component decides what is
 * offered and when a control is locked.
 */
export function ModuleWebhookMappingEditor(props: ModuleWebhookMappingEditorProps) {
  const { fields, onSave, onClose } = props;
  const t = useT();
  const editor = useModuleWebhookMapping(props);
  const { mapping, preview, busy } = editor;
  // Each row has its own picker name. The prefix "field " keeps a module field whose id is "event"
  // apart from the event row.
  const picker = useOpenPicker();
  // Input counts as unsaved for as long as the sample has text, even after a successful preview.
  useUnsavedInput(editor.sample !== '');
  // A running preview locks the sample and the rows too, so the answer that arrives belongs to the
  // mapping still on screen.
  const disabled = props.disabled || busy;
  // Undefined paths mean a sample that can't be used, and raise the error on the sample field. The
  // rows then get an empty list and offer only the "none" choice.
  const paths = editor.paths ?? [];
  const none = { value: '', label: t('shared.modules.mappingChoose') };
  // The label shows the chosen path even if the sample doesn't offer it. With no sample yet and a
  // saved "/order/id", the row still reads "/order/id", though its only option is the empty one.
  // Picking that option clears the path.
  const pathChoice = (offered: WebhookPayloadPath[], value: string) => ({
    options: [none, ...offered.map(({ path }) => ({ value: path, label: path }))],
    valueLabel: value || none.label,
    value,
    disabled,
  });
  return (
    <Stack>
      <SampleField
        sample={editor.sample}
        onChange={editor.setPayload}
        error={editor.paths ? undefined : t('shared.modules.mappingBadJSON')}
        disabled={disabled}
        canSuggest={paths.length > 0}
        onSuggest={editor.suggest}
      />
      <PickRow
        label={t('shared.modules.mappingEvent')}
        onPick={editor.selectEvent}
        {...pathChoice(eventIdPaths(paths), mapping.eventId)}
        {...picker('event')}
      />
      {fields.map(({ id, label, required }) => (
        <PickRow
          key={id}
          label={required ? `${label} *` : label}
          onPick={(path) => editor.selectField(id, path)}
          {...pathChoice(paths, mappedPath(mapping, id))}
          {...picker(`field ${id}`)}
        />
      ))}
      <ErrorText>{editor.error}</ErrorText>
      {preview && <Preview preview={preview} fields={fields} />}
      <ButtonRow>
        <Button
          size="sm"
          variant="secondary"
          label={t('shared.modules.mappingPreview')}
          busy={busy}
          disabled={props.disabled || !editor.canTest}
          onPress={editor.test}
        />
        <Button
          size="sm"
          label={t('shared.modules.mappingSave')}
          disabled={disabled || !preview}
          onPress={() => onSave(mapping)}
        />
        <Button
          size="sm"
          variant="ghost"
          label={t('shared.modules.layoutCancel')}
          disabled={disabled}
          onPress={onClose}
        />
      </ButtonRow>
    </Stack>
  );
}

/**
 * Lists every field in the module's order, including those that got no answer, so a gap in the
 * mapping shows before it is saved.
 */
function Preview({ preview, fields }: { preview: MappingPreview; fields: readonly ModuleField[] }) {
  const t = useT();
  const lang = useLocale();
  // Only a missing answer turns into the dash; an empty text passes through to answerShown as it
  // is.
  const shown = (field: ModuleField) =>
    answerShown(field, getModuleAnswer(preview.answers, field.id) ?? DASH, lang);
  return (
    <Card nested>
      <Heading size="small">{t('shared.modules.mappingResult')}</Heading>
      <Detail label={t('shared.modules.mappingEvent')} value={preview.eventId} mono selectable />
      {fields.map((field) => (
        <Detail key={field.id} label={field.label} value={shown(field)} />
      ))}
    </Card>
  );
}
