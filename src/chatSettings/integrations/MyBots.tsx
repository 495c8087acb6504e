/** The user's bot accounts, which sign in with a token and can be put into this group. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { chatApi } from '#/net/clients';
import type { Bot } from '#/net/types';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { ListRow } from '#/ui/layout/ListRow';
import { Divider, Row } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { space } from '#/ui/theme/tokens';
import { botErrorText, botLoginExample } from './integrationTexts';
import { LoadedRows, NAME_MAX, SecretBox } from './sectionParts';

/**
 * Creates, lists and deletes the user's bots, renews their tokens and adds them to the group, with
 * the state in useBots and the drawing in MyBots and BotRow. Apart from loading the list, the
 * requests go through one shared action, so its busy flag and error text serve the whole section.
 * Creating a bot and renewing a token both end by setting token, which SecretBox shows until
 * dropToken. The sheet calls useBots itself, because it checks the token before closing and hands
 * the list to the outgoing hooks.
 */
const SECRET_TEXTS = {
  made: 'shared.bot.made',
  copy: 'shared.bot.copyToken',
  copied: 'shared.bot.tokenCopied',
  example: 'shared.bot.login',
} as const;

export function useBots(isNeeded: boolean, onAddBot: (botId: UserId) => Promise<void>) {
  // No loader is passed when the bots are not needed, so chatApi.bots is not called for someone
  // who cannot manage the group. The dependencies are empty because the request does not depend on
  // the group.
  const list = useLoad(isNeeded ? (signal) => chatApi.bots(signal) : undefined, []);
  const action = useAction();
  const [name, setName] = useState('');
  const [token, setToken] = useState<string>();
  // The comma in <V,> keeps a .tsx file from reading the type parameter as a JSX tag. V ties what
  // the task resolves to with what onDone accepts.
  const run = <V,>(task: () => Promise<V>, onDone: (value: V) => void) =>
    action.run(task, { onDone, errorText: botErrorText });

  // Needs only the token from the response; the new bot's row comes from the reload.
  function created(bot: { token: string }) {
    setToken(bot.token);
    setName('');
    void list.reload();
  }

  async function remove(bot: Bot) {
    const label = t('shared.bot.delete');
    const question = t('shared.bot.deleteAsk', { name: bot.name });
    if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
    await run(() => chatApi.deleteBot(bot.id), list.reload);
  }

  return {
    list,
    action,
    name,
    setName,
    token,
    dropToken: () => setToken(undefined),
    // Does not check the name, so its callers must: the submit handler tests the trimmed name, and
    // the button is disabled for a blank one.
    create: () => run(() => chatApi.createBot(name.trim()), created),
    // Neither the bots nor the token change here, so a toast is the only sign of success.
    addHere: ({ id }: Bot) =>
      run(
        () => onAddBot(id),
        () => toast(t('shared.bot.added')),
      ),
    // The result goes to setToken as it is and replaces a token that is still on show.
    renewToken: ({ id }: Bot) => run(() => chatApi.botToken(id), setToken),
    remove,
  };
}

type Bots = ReturnType<typeof useBots>;

export function MyBots({ bots }: { bots: Bots }) {
  const t = useT();
  const { token, name, action } = bots;
  return (
    <>
      <Divider />
      <Heading size="small">{t('shared.bot.title')}</Heading>
      <Muted>{t('shared.bot.lead')}</Muted>
      {!!token && (
        <SecretBox
          secret={token}
          example={botLoginExample(token)}
          texts={SECRET_TEXTS}
          onDone={bots.dropToken}
        />
      )}
      <Field
        label={t('shared.bot.name')}
        placeholder={t('shared.bot.namePlaceholder')}
        maxLength={NAME_MAX}
        value={name}
        onChangeText={bots.setName}
        onSubmitEditing={() => name.trim() && bots.create()}
      />
      <Button
        label={t('shared.bot.create')}
        disabled={!name.trim()}
        busy={action.busy}
        onPress={bots.create}
      />
      <ErrorText>{action.error}</ErrorText>
      <LoadedRows load={bots.list} empty={t('shared.bot.empty')}>
        {(bot) => <BotRow key={bot.id} bot={bot} bots={bots} />}
      </LoadedRows>
    </>
  );
}

/**
 * Takes the whole bots object for its functions and for the shared busy flag, so one running
 * request disables the buttons of all rows.
 */
function BotRow({ bot, bots }: { bot: Bot; bots: Bots }) {
  const t = useT();
  const button = (key: TextKey, step: (bot: Bot) => unknown, tone?: 'danger') => (
    <TextButton
      size="small"
      tone={tone}
      label={t(key)}
      accessibilityLabel={`${t(key)}: ${bot.name}`}
      disabled={bots.action.busy}
      onPress={() => step(bot)}
    />
  );
  return (
    <View>
      <ListRow title={bot.name} numberOfLines={1} />
      <Row wrap gap="xxs" style={styles.buttons}>
        {button('shared.bot.addHere', bots.addHere)}
        {button('shared.bot.newToken', bots.renewToken)}
        {button('shared.bot.delete', bots.remove, 'danger')}
      </Row>
    </View>
  );
}

/**
 * The negative top margin pulls the buttons up towards the name, so that the two rows read as one
 * bot.
 */
const styles = StyleSheet.create({
  buttons: { paddingHorizontal: space.xs, marginTop: -space.sm },
});
