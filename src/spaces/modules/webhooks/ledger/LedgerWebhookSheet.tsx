/** Lets the owner of a cash book set up the webhook through which other systems post transactions. */
import { useMemo, useRef, useState } from 'react';
import type { ScrollView } from 'react-native';
import type { ChatId, UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { chatApi } from '#/net/clients';
import { Loading } from '#/spaces/modules/controls/Loading';
import { DeliveryList, HistoryHelp } from '#/spaces/modules/webhooks/DeliveryHistory';
import { Segmented } from '#/ui/choices/Segmented';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Sheet } from '#/ui/overlays/Sheet';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { ConnectionTab } from './ConnectionTab';
import { canSaveConfig, ledgerWebhookReasonKey } from './ledgerConfig';
import { SettingsTab } from './SettingsTab';
import { type TabProps, useLedgerWebhookSetup } from './useLedgerWebhookSetup';

/**
 * The order of the tabs on screen. Each value is also the end of a text key, so a new tab needs a
 * matching `shared.ledgerWebhook` text and a branch in `content`.
 */
const TABS = ['settings', 'connection', 'history'] as const;
type Tab = (typeof TABS)[number];

export interface LedgerWebhookSheetProps {
  spaceId: ChatId;
  meId: UserId;
  onClose(): void;
}

/**
 * Holds the chosen tab, while the setup, the draft and the errors live in the model. Switching
 * tabs therefore unmounts a tab's components without dropping the draft.
 */
export function LedgerWebhookSheet({ spaceId, meId, onClose }: LedgerWebhookSheetProps) {
  const t = useT();
  // Memoized so that the hook gets the same API object on each render until the space or the user
  // changes.
  const api = useMemo(() => chatApi.ledgerWebhook(spaceId, meId), [spaceId, meId]);
  const model = useLedgerWebhookSetup(api);
  const { setup, error } = model;
  // Retries only a first load that failed. Once there is a setup, nothing is loaded again on
  // resume, even if a later request has failed.
  useRetryOnResume(!setup && error ? model.load : undefined);
  const [tab, setTab] = useState<Tab>('settings');
  const body = useRef<ScrollView>(null);
  const options = TABS.map((value) => ({ value, label: t(`shared.ledgerWebhook.${value}`) }));

  // The tabs share one scroll view, so without the reset a new tab would open at the old one's
  // scroll position. Opening the history also asks for fresh deliveries each time. The save footer
  // comes through here as well when it leads on to the connection.
  function chooseTab(next: Tab) {
    setTab(next);
    body.current?.scrollTo({ y: 0, animated: false });
    if (next === 'history') void model.refreshHistory();
  }

  // Until the setup arrives there is no tab to show, only the spinner or, after an error, a button
  // to load again. An error that comes later leaves the tab in place and appears in the toolbar.
  function content() {
    if (!setup) return error ? <ReloadButton onPress={model.load} /> : <Loading />;
    if (tab === 'settings') return <SettingsTab {...{ model, setup }} />;
    if (tab === 'history') return <HistoryTab {...{ model, setup }} />;
    return <ConnectionTab {...{ model, setup, spaceId }} />;
  }

  return (
    <Sheet
      title={t('shared.ledgerWebhook.title')}
      onClose={onClose}
      dirty={model.status === 'dirty'}
      // A fixed height keeps the tabs in place.
      height="88%"
      bodyProps={{ ref: body }}
      toolbar={
        <>
          {setup && <Segmented tabs options={options} value={tab} onChange={chooseTab} />}
          {error && <ErrorText>{t('shared.ledgerWebhook.error')}</ErrorText>}
        </>
      }
      footer={
        setup &&
        tab === 'settings' && (
          <SaveFooter {...{ model, setup }} onNext={() => chooseTab('connection')} />
        )
      }
    >
      {content()}
    </Sheet>
  );
}

/**
 * Used for a failed first load, which passes no `busy`, and for the history, which does.
 */
function ReloadButton(props: { onPress(): void; busy?: boolean }) {
  const label = useT()('shared.modules.refresh');
  return <Button size="sm" variant="secondary" icon="refresh" label={label} {...props} />;
}

/**
 * After a save the button gives way to the step to the connection tab, until `status` changes
 * again.
 */
function SaveFooter({ model, setup, onNext }: TabProps & { onNext(): void }) {
  const { draft, typedCode, status, busy, save } = model;
  const t = useT();
  if (status === 'saved') {
    return (
      <>
        <Muted role="status" aria-live="polite" tone="success">
          {t('shared.ledgerWebhook.saved')}
        </Muted>
        <Button label={t('shared.ledgerWebhook.toConnection')} onPress={onNext} />
      </>
    );
  }
  // A cash book without saved settings can be saved without an edit, as long as the draft passes
  // `canSaveConfig`. With saved settings, there must be an unsaved change. A refused account code
  // blocks both cases, so it can't be passed over unnoticed.
  const canSave =
    (status === 'dirty' || !setup.config) &&
    !typedCode?.isRefused &&
    canSaveConfig(draft, setup.accounts);
  return (
    <Button label={t('shared.ledgerWebhook.save')} busy={busy} disabled={!canSave} onPress={save} />
  );
}

/**
 * Both `busy` and `failed` count as uncertain, so an empty list says nothing in those states.
 * Deliveries that are already there stay visible during a refresh and after a failure.
 */
function HistoryTab({ model: { history, refreshHistory }, setup }: TabProps) {
  const t = useT();
  return (
    <>
      <HistoryHelp {...setup} />
      <Muted>{t('shared.ledgerWebhook.historyPrivacy')}</Muted>
      <ReloadButton busy={history === 'busy'} onPress={refreshHistory} />
      {history === 'failed' && <ErrorText>{t('shared.ledgerWebhook.historyError')}</ErrorText>}
      <DeliveryList
        {...setup}
        reasonKey={ledgerWebhookReasonKey}
        isUncertain={history !== 'idle'}
      />
    </>
  );
}
