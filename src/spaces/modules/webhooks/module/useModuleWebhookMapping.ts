/**
 * The state of the mapping editor. Every change drops the preview, and saving needs one, so only a
 * mapping that the server has just tried on the sample can be saved.
 */
import { useMemo, useState } from 'react';
import { t } from '#/i18n/t';
import type { ModuleAnswers, ModuleField, SpaceModulesApi, WebhookMapping } from '#/net/types';
import { withText } from '#/spaces/modules/fields/moduleAnswers';
import { webhookPayloadPaths } from '#/spaces/modules/webhooks/payloadPaths';
import { useKeptState } from '#/ui/overlays/keptState';
import { useAction } from '#/ui/state/useAction';
import { EMPTY_MAPPING, isMappingComplete, suggestWebhookMapping } from './webhookMapping';

export interface MappingSource {
  moduleId: string;
  fields: readonly ModuleField[];
  saved: WebhookMapping | undefined;
  api: Pick<SpaceModulesApi, 'previewWebhookMapping'>;
}

export interface MappingPreview {
  eventId: string;
  answers: ModuleAnswers;
}

/**
 * The preview is in plain state, unlike the sample and the mapping, so a remounted editor starts
 * without one and needs another test before saving.
 */
export function useModuleWebhookMapping({ moduleId, fields, saved, api }: MappingSource) {
  const [sample, setSample] = useKeptState('sample', () => '');
  const [mapping, setMapping] = useKeptState('mapping', () => saved ?? EMPTY_MAPPING);
  const [preview, setPreview] = useState<MappingPreview>();
  const { busy, error, run, reset } = useAction();
  // An empty sample gives an empty list, not undefined, so a blank field isn't reported as bad
  // JSON.
  const paths = useMemo(() => (sample ? webhookPayloadPaths(sample) : []), [sample]);

  function edit(next: WebhookMapping) {
    setMapping(next);
    setPreview(undefined);
    reset();
  }

  return {
    ...{ sample, mapping, paths, preview, busy, error },
    canTest: !!paths?.length && isMappingComplete(mapping, fields),
    setPayload(text: string) {
      // Lists the new text itself, because paths still belongs to the former sample here. Choices
      // already made are kept, and text that can't be listed leaves the mapping as it is.
      const listed = webhookPayloadPaths(text);
      setSample(text);
      edit(listed ? suggestWebhookMapping(listed, fields, mapping) : mapping);
    },
    selectEvent: (eventId: string) => edit({ ...mapping, eventId }),
    selectField: (fieldId: string, path: string) =>
      edit({ ...mapping, fields: withText(mapping.fields ?? {}, fieldId, path || undefined) }),
    // Starts from the empty mapping, so it also replaces paths picked by hand, and a field without
    // a match ends up unmapped.
    suggest: () => edit(paths ? suggestWebhookMapping(paths, fields, EMPTY_MAPPING) : mapping),
    test() {
      // Dropped before the request, so a failed test leaves nothing that would unlock saving.
      setPreview(undefined);
      void run(() => api.previewWebhookMapping(moduleId, mapping, sample), {
        onDone: setPreview,
        errorText: () => t('shared.modules.mappingPreviewError'),
      });
    },
  };
}
