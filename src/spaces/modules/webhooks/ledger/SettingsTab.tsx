/** Where the transactions of a cash book's webhook go, and how its deliveries are read. */
import { useEffect, useState } from 'react';
import { useT } from '#/i18n/t';
import type { LedgerWebhookSetup } from '#/net/types';
import { MAX_PATH_LENGTH } from '#/spaces/modules/webhooks/payloadPaths';
import { SampleField } from '#/spaces/modules/webhooks/SampleField';
import { Heading, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { Section } from '#/ui/layout/Section';
import { useOpenPicker } from '#/ui/state/useOpenPicker';
import {
  codeOf,
  destinationsOf,
  ledgerWebhookDirections,
  mayTransfer,
  shownPaths,
  suggestLedgerWebhookPaths,
  usesAccountCodes,
} from './ledgerConfig';
import type { TabProps } from './useLedgerWebhookSetup';

const MAX_CODE_LENGTH = 80;
/**
 * Paths and account codes have to match a sender's data exactly, so the keyboard must not change
 * them.
 */
const AS_TYPED = { autoCapitalize: 'none', autoCorrect: false } as const;

/**
 * The currency is the second line of an option, which helps to tell apart accounts with similar
 * names.
 */
const accountOptions = (accounts: LedgerWebhookSetup['accounts']) =>
  accounts.map(({ id, name, currency }) => ({ value: id, label: name, sub: currency }));

/**
 * Picking the `mapped` direction opens the mapping section, and a save closes it. The account
 * codes are mounted only while the draft uses them, so an edit elsewhere on this tab can remove
 * them.
 */
export function SettingsTab(props: TabProps) {
  const { draft, status } = props.model;
  const t = useT();
  const [isMappingOpen, setMappingOpen] = useState(false);
  // Runs when `status` changes and not on each render, so the user can open the section again
  // while the settings still count as saved.
  useEffect(() => {
    if (status === 'saved') setMappingOpen(false);
  }, [status]);
  return (
    <>
      <Muted>{t('shared.ledgerWebhook.intro')}</Muted>
      <Routing {...props} onMapped={() => setMappingOpen(true)} />
      <Section
        title={t('shared.ledgerWebhook.mapping')}
        open={isMappingOpen}
        onToggle={setMappingOpen}
      >
        <Mapping {...props} />
      </Section>
      {usesAccountCodes(draft) && <AccountCodes {...props} />}
    </>
  );
}

/**
 * Each pick goes straight into the draft through `change`, and the saved settings stay as they are
 * until the footer's button is pressed.
 */
function Routing({ model, setup: { accounts }, onMapped }: TabProps & { onMapped(): void }) {
  const { draft, busy, change } = model;
  const t = useT();
  const picker = useOpenPicker();
  // Offered only for the destination, where the empty value takes a choice back. The main account
  // has no such option, but shows the same label while nothing is picked.
  const none = { value: '', label: t('shared.ledgerWebhook.pickAccount') };
  // Falls back to the prompt for an empty id and also for an id that is no longer among the
  // accounts.
  const nameOf = (accountId: string) =>
    accounts.find(({ id }) => id === accountId)?.name ?? none.label;
  return (
    <>
      <Heading size="small">{t('shared.ledgerWebhook.routing')}</Heading>
      {accounts.length === 0 && <Notice>{t('shared.ledgerWebhook.emptyAccounts')}</Notice>}
      <PickRow
        label={t('shared.ledgerWebhook.account')}
        options={accountOptions(accounts)}
        value={draft.accountId}
        valueLabel={nameOf(draft.accountId)}
        disabled={busy || accounts.length === 0}
        onPick={(accountId) => change({ accountId })}
        {...picker('account')}
      />
      <PickRow
        label={t('shared.ledgerWebhook.direction')}
        options={ledgerWebhookDirections.map((value) => ({
          value,
          label: t(`shared.ledgerWebhook.kind.${value}`),
        }))}
        value={draft.direction}
        disabled={busy}
        onPick={(direction) => {
          change({ direction });
          // With `mapped`, the direction comes from the delivery itself, so its path has to be
          // filled in. Other directions leave the section open or closed as it was.
          if (direction === 'mapped') onMapped();
        }}
        {...picker('direction')}
      />
      {mayTransfer(draft) && (
        <PickRow
          label={t('shared.ledgerWebhook.toAccount')}
          options={[none, ...accountOptions(destinationsOf(draft, accounts))]}
          value={draft.toAccountId}
          valueLabel={nameOf(draft.toAccountId)}
          disabled={busy}
          onPick={(toAccountId) => change({ toAccountId })}
          {...picker('destination')}
        />
      )}
      {draft.direction === 'transfer' && <Muted>{t('shared.ledgerWebhook.transferHelp')}</Muted>}
    </>
  );
}

/**
 * The fields follow from `shownPaths`, so a change of the draft can add or remove some. A path
 * that isn't set appears as an empty field.
 */
function Mapping({ model: { draft, sample, busy, setSample, setPaths } }: TabProps) {
  const t = useT();
  // Worked out from the sample on each render. The button thus becomes usable as soon as the text
  // yields paths, and nothing reaches the draft before it is pressed.
  const suggested = suggestLedgerWebhookPaths(sample);
  return (
    <>
      <Muted>{t('shared.ledgerWebhook.mappingHelp')}</Muted>
      <SampleField
        sample={sample}
        onChange={setSample}
        disabled={busy}
        canSuggest={!!suggested}
        onSuggest={() => suggested && setPaths(suggested)}
      />
      {shownPaths(draft).map((name) => (
        <Field
          key={name}
          {...AS_TYPED}
          label={t(`shared.ledgerWebhook.path.${name}`)}
          value={draft.paths[name] ?? ''}
          maxLength={MAX_PATH_LENGTH}
          readOnly={busy}
          onChangeText={(path) => setPaths({ [name]: path })}
        />
      ))}
    </>
  );
}

/**
 * The text being typed is kept in `typedCode`, apart from the codes in the draft, so that a
 * refused code can stay visible in its field. Leaving the field ends that through `leaveAlias`.
 * The function must keep its identity between renders: the effect's cleanup also runs when it
 * changes, which would end the typing midway.
 */
function AccountCodes({ model, setup }: TabProps) {
  const { draft, typedCode, busy, setAlias, leaveAlias } = model;
  const t = useT();
  // A field that is removed while it has the focus reports no blur.
  useEffect(() => leaveAlias, [leaveAlias]);
  return (
    <>
      <Heading size="small">{t('shared.ledgerWebhook.aliases')}</Heading>
      <Muted>{t('shared.ledgerWebhook.aliasHelp')}</Muted>
      {setup.accounts.map(({ id, name }) => {
        // Only one account has typed text at a time, and the others show their code from the
        // draft. If the user empties a field whose code was `A1`, `typed.text` is an empty string,
        // and `??` keeps the field empty where `||` would bring `A1` back.
        const typed = typedCode?.accountId === id ? typedCode : undefined;
        return (
          <Field
            key={id}
            {...AS_TYPED}
            label={name}
            value={typed?.text ?? codeOf(draft, id)}
            invalid={typed?.isRefused}
            maxLength={MAX_CODE_LENGTH}
            readOnly={busy}
            onChangeText={(text) => setAlias(id, text)}
            onBlur={leaveAlias}
          />
        );
      })}
    </>
  );
}
