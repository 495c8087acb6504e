/** The addresses to which one of the user's bots relays a group's new messages. */
import { useState } from 'react';
import type { ChatId, UserId } from '#/base/ids';
import { formatDateTime } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { chatApi } from '#/net/clients';
import type { Bot, OutgoingHook } from '#/net/types';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Heading, Label, Muted } from '#/ui/controls/texts';
import { Loaded } from '#/ui/feedback/Loaded';
import { Field } from '#/ui/fields/Field';
import { ListRow } from '#/ui/layout/ListRow';
import { Divider, Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useKeptState } from '#/ui/overlays/keptState';
import { useAction } from '#/ui/state/useAction';
import { type Load, useLoad } from '#/ui/state/useLoad';
import { outErrorText } from './integrationTexts';
import { LoadedRows, NAME_MAX } from './sectionParts';

/**
 * Lists a chat's outgoing webhooks and lets the user create and delete them, each relayed by a bot
 * from the list passed in. OutgoingHooks owns the loaded hooks and one action for both kinds of
 * change, HookForm holds the draft, and HookRow shows how the last delivery went. A change that
 * succeeds reloads the list, and a failed one shows its text between the form and the rows.
 * Without any bot a hint replaces the form, because creating a hook takes a bot's id.
 */
const URL_MAX = 500;

export function OutgoingHooks({
  conversationId,
  bots,
}: {
  conversationId: ChatId;
  /**
   * The same load that MyBots uses, so a bot created or deleted there reaches the form once that
   * list has reloaded.
   */
  bots: Load<Bot[]>;
}) {
  const t = useT();
  const list = useLoad((signal) => chatApi.outgoingHooks(conversationId, signal), [conversationId]);
  const action = useAction();
  // Passes on the result of action.run, which HookForm awaits to decide whether to clear its
  // fields.
  const run = (task: () => Promise<unknown>) =>
    action.run(task, { onDone: list.reload, errorText: outErrorText });
  const create = (name: string, url: string, botId: UserId) =>
    run(() => chatApi.createOutgoingHook(conversationId, name, url, botId));

  async function remove({ id, name }: OutgoingHook) {
    const label = t('shared.out.revoke');
    const question = t('shared.out.deleteAsk', { name });
    if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
    await run(() => chatApi.deleteOutgoingHook(id));
  }

  return (
    <>
      <Divider />
      <Heading size="small">{t('shared.out.title')}</Heading>
      <Muted>{t('shared.out.lead')}</Muted>
      <Loaded load={bots}>
        {(all) =>
          all.length ? (
            <HookForm bots={all} busy={action.busy} onCreate={create} />
          ) : (
            <Muted>{t('shared.out.noBots')}</Muted>
          )
        }
      </Loaded>
      <ErrorText>{action.error}</ErrorText>
      <LoadedRows load={list} empty={t('shared.out.empty')}>
        {(hook) => (
          <HookRow key={hook.id} hook={hook} disabled={action.busy} onDelete={() => remove(hook)} />
        )}
      </LoadedRows>
    </>
  );
}

interface HookFormProps {
  /** Not empty. */
  bots: Bot[];
  busy: boolean;
  /** Resolves to whether the hook was made. */
  onCreate(name: string, url: string, botId: UserId): Promise<boolean>;
}

function HookForm({ bots, busy, onCreate }: HookFormProps) {
  const t = useT();
  // The two texts are kept outside the component because the sheet's content can be unmounted
  // while the sheet is open. The tapped bot is plain state and falls back to the first bot after
  // that.
  const [name, setName] = useKeptState('outgoing hook', () => '');
  const [url, setUrl] = useKeptState('outgoing address', () => '');
  // Holds what was tapped, not what is selected: it stays undefined until the first tap, although
  // a chip is already on.
  const [tappedId, setTappedId] = useState<string>();
  // Worked out on each render, so the choice stays valid when the bots change. With bots A and B
  // and a tap on B, B relays; once B is deleted, find returns undefined and A takes over. The !
  // relies on the caller rendering the form only for a list that is not empty.
  const relay = bots.find(({ id }) => id === tappedId) ?? bots[0]!;
  // Only blank fields are caught here. An address the server refuses with status 400 gets its own
  // text through outErrorText.
  const isReady = name.trim() !== '' && url.trim() !== '';

  async function create() {
    // After a failure the name and address stay in place, so that they can be corrected and sent
    // again.
    if (!(await onCreate(name.trim(), url.trim(), relay.id))) return;
    setName('');
    setUrl('');
  }

  return (
    <>
      <Field
        label={t('shared.out.name')}
        placeholder={t('shared.out.namePlaceholder')}
        maxLength={NAME_MAX}
        value={name}
        onChangeText={setName}
      />
      <Field
        mono
        inputMode="url"
        label={t('shared.out.url')}
        placeholder={t('shared.out.urlPlaceholder')}
        maxLength={URL_MAX}
        value={url}
        onChangeText={setUrl}
        onSubmitEditing={() => isReady && create()}
      />
      <Stack gap="xxs">
        <Label>{t('shared.out.relay')}</Label>
        <ChipRow role="radiogroup" label={t('shared.out.relay')}>
          {bots.map((bot) => (
            <Chip
              key={bot.id}
              role="radio"
              label={bot.name}
              on={bot === relay}
              onPress={() => setTappedId(bot.id)}
            />
          ))}
        </ChipRow>
      </Stack>
      <Button label={t('shared.out.create')} disabled={!isReady} busy={busy} onPress={create} />
    </>
  );
}

function HookRow({
  hook,
  disabled,
  onDelete,
}: {
  hook: OutgoingHook;
  /**
   * True while a create or a delete is running, as both share one action.
   */
  disabled: boolean;
  onDelete(): void;
}) {
  const t = useT();
  const { name, url, lastAt, lastOk, lastError } = hook;
  // Compares with false itself, so a missing lastOk does not count as a failure. With lastAt set,
  // false gives the failed text and other values the normal one; without lastAt the status is
  // "never", whatever lastOk says.
  const hasFailed = !!lastAt && lastOk === false;
  const status = lastAt
    ? t(hasFailed ? 'shared.out.failedAt' : 'shared.out.ok', {
        time: formatDateTime(new Date(lastAt)),
      })
    : t('shared.out.never');
  return (
    <ListRow
      title={name}
      numberOfLines={1}
      subtitle={
        <>
          <Muted numberOfLines={1}>{url}</Muted>
          <Muted tone={hasFailed ? 'danger' : 'fg-3'}>{status}</Muted>
          {hasFailed && !!lastError && <Muted numberOfLines={2}>{lastError}</Muted>}
        </>
      }
      actions={
        <TextButton
          size="small"
          tone="danger"
          label={t('shared.out.revoke')}
          accessibilityLabel={`${t('shared.out.revoke')}: ${name}`}
          disabled={disabled}
          onPress={onDelete}
        />
      }
    />
  );
}
