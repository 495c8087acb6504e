/** The inbound webhook of a module: its addresses, request format, key and delivery history. */
import { API_URL } from '#/base/serverList';
import { patch, useStorePart } from '#/base/store';
import { keyIn, useT } from '#/i18n/t';
import type { ModuleWebhookState, WebhookMapping } from '#/net/types';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import { UrlRow } from '#/spaces/modules/controls/copyable';
import { fieldsOf } from '#/spaces/modules/moduleParts';
import { moduleWebhookUrl } from '#/spaces/modules/webhooks/addresses';
import { DeliveryList, HistoryHelp } from '#/spaces/modules/webhooks/DeliveryHistory';
import { ModuleWebhookMappingEditor } from '#/spaces/modules/webhooks/module/ModuleWebhookMappingEditor';
import { moduleWebhookExample } from '#/spaces/modules/webhooks/module/webhookMapping';
import { WebhookKey, WebhookStatus } from '#/spaces/modules/webhooks/WebhookKey';
import { ButtonRow } from '#/ui/controls/Button';
import { Detail, Heading, Muted } from '#/ui/controls/texts';
import { Section } from '#/ui/layout/Section';
import { Divider, Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import type { SectionProps } from './detailsState';

/**
 * Shows an owner how to send entries to a module by webhook, and manages the key and the request
 * mapping. WebhookSettings lists the single and batch addresses, the key and the deliveries;
 * RequestFormat shows either an example request or that a mapping is active, and opens the mapping
 * editor. The new key and the editor's open flag live in the shared details state, where
 * ModuleDetails reads them to hold the surrounding section open. Server calls made here run inside
 * change().
 */
type WebhookProps = SectionProps & { webhook: ModuleWebhookState };

export function WebhookSettings(props: WebhookProps) {
  const { module, webhook, api, busy, change, state } = props;
  const t = useT();
  // Kept in the store, not in this component, because detaching the module in ManageSection must
  // be able to clear it.
  const shownKey = useStorePart(state, (now) => now.webhookKey);
  const showKey = (key?: string) => patch(state, { webhookKey: key });
  // The key reaches the screen only from this answer, so it has to be stored at once. If the
  // request throws, showKey does not run.
  const create = async () => showKey((await api.moduleWebhookKey(module.id)).key);
  async function revoke() {
    await api.revokeModuleWebhook(module.id);
    // Hiding the key waits for the server; if revoking fails, the key stays visible, as it has not
    // been withdrawn.
    showKey(undefined);
  }
  // The webhook state is spread into the status, the history help and the delivery list, so each
  // of them takes its own part of it.
  return (
    <Stack>
      <Heading size="small">{t('shared.modules.webhookTitle')}</Heading>
      <WebhookStatus {...webhook} />
      <Muted>{t('shared.modules.webhookHelp')}</Muted>
      <UrlRow
        label={t('shared.modules.webhookSingle')}
        value={moduleWebhookUrl(API_URL, module.id)}
      />
      <UrlRow
        label={t('shared.modules.webhookBatch')}
        value={moduleWebhookUrl(API_URL, module.id, true)}
      />
      <Muted>{t('shared.modules.webhookBatchHelp')}</Muted>
      <Divider />
      <RequestFormat {...props} />
      <Divider />
      <WebhookKey
        {...{ shownKey, busy }}
        connected={webhook.connected}
        onCreate={() => change(create)}
        onRevoke={() => change(revoke)}
        onHide={() => showKey(undefined)}
      />
      <Section title={t('shared.modules.webhookHistory')}>
        <HistoryHelp {...webhook} />
        <DeliveryList
          {...webhook}
          reasonKey={(reason) => keyIn('shared.modules.webhookReason', reason)}
        />
      </Section>
    </Stack>
  );
}

function RequestFormat({ module, webhook, api, busy, change, state }: WebhookProps) {
  const t = useT();
  // Opening the editor also sets the flag that IntegrationsSection watches, so the section is
  // asked to stay open around it.
  const isOpen = useStorePart(state, (now) => now.isMappingOpen);
  const setOpen = (isMappingOpen: boolean) => patch(state, { isMappingOpen });
  const fields = fieldsOf(module);

  async function save(mapping: WebhookMapping) {
    const label = t('shared.modules.mappingSave');
    const question = t('shared.modules.mappingChangeConfirm');
    // A connected webhook may have a sender that relies on the present format, so the change is
    // asked about first. Without a connection the mapping is saved at once. Declining leaves the
    // editor open and sends nothing.
    if (webhook.connected && !(await confirmAsk(label, question, label))) return;
    // Closing belongs inside the callback, after the save: if the request throws, setOpen is
    // skipped and the editor stays open with the owner's work.
    await change(async () => {
      await api.saveWebhookMapping(module.id, mapping);
      setOpen(false);
    });
  }

  // The example describes requests without a mapping, so it gives way to a short note once one is
  // saved. The button that clears the mapping appears only when there is one and the editor is
  // closed, and it always carries a question.
  return (
    <>
      {webhook.mapping ? (
        <Muted>{t('shared.modules.mappingActive')}</Muted>
      ) : (
        <Detail
          mono
          selectable
          label={t('shared.modules.webhookExample')}
          value={moduleWebhookExample(fields)}
        />
      )}
      {isOpen ? (
        <ModuleWebhookMappingEditor
          {...{ fields, api }}
          moduleId={module.id}
          saved={webhook.mapping}
          disabled={busy}
          onSave={save}
          onClose={() => setOpen(false)}
        />
      ) : (
        <ButtonRow>
          <ConfirmButton
            label={t('shared.modules.mappingOpen')}
            disabled={busy}
            onPress={() => setOpen(true)}
          />
          {webhook.mapping && (
            <ConfirmButton
              label={t('shared.modules.mappingClear')}
              question={t('shared.modules.mappingClearConfirm')}
              disabled={busy}
              onPress={() => change(() => api.clearWebhookMapping(module.id))}
            />
          )}
        </ButtonRow>
      )}
    </>
  );
}
