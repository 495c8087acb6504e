/** Lists, makes and revokes the tokens with which programs sign in to this account. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { auth } from '#/net/clients';
import type { BotToken } from '#/net/types';
import { isNotFound } from '#/settings/refusalText';
import type { SettingsScreenProps } from '#/settings/types';
import { TextButton } from '#/ui/controls/TextButton';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useLoad } from '#/ui/state/useLoad';
import { alertTokenFailed, tokenDetailText } from './tokenTexts';

/**
 * Loads the account's tokens and lists them with a button to revoke each, followed by a row that
 * starts the making of a new one through onNewToken. The list isn't edited in place: revoking ends
 * with a reload, and the caller of onAttempted triggers the same reload. Whether a password is
 * needed is known from twoStep, or learnt when onPasswordAsked is called.
 */
export interface BotTokensCardProps extends Pick<SettingsScreenProps, 'onNewToken'> {
  twoStep: boolean;
}

export function BotTokensCard({ twoStep, onNewToken }: BotTokensCardProps) {
  const t = useT();
  // The loading sign needs both no value and no failure; an empty list is a value and gets its own
  // text.
  const { value: tokens, failed, reload } = useLoad(auth.botTokens, []);
  // Nothing resets this while the card is mounted, so later presses of the create row ask for the
  // password from the start.
  const [wasPasswordAsked, setPasswordAsked] = useState(false);
  const revokeLabel = t('shared.tokens.revoke');

  async function revoke({ id, label }: BotToken) {
    const question = t('shared.tokens.confirmRevoke', { name: label });
    if (!(await confirmAsk(revokeLabel, question, revokeLabel, { destructive: true }))) return;
    // A token that isn't found is already gone, which is the result the user wanted, so that error
    // raises no alert.
    await auth.revokeBotToken(id).catch((error) => isNotFound(error) || alertTokenFailed(error));
    // Reloads after a failure as well, so a token revoked elsewhere also leaves the list.
    await reload();
  }

  return (
    <RowGroup title={t('shared.tokens.title')} note={t('shared.tokens.footer')}>
      {failed ? <LoadFailed onRetry={reload} /> : !tokens && <Loading />}
      {tokens?.length === 0 && <EmptyText>{t('shared.tokens.none')}</EmptyText>}
      {tokens?.map((token) => (
        <ListRow
          key={token.id}
          title={token.label}
          subtitle={tokenDetailText(token)}
          actions={
            <TextButton
              tone="danger"
              label={revokeLabel}
              accessibilityLabel={`${revokeLabel}: ${token.label}`}
              onPress={() => revoke(token)}
            />
          }
        />
      ))}
      <ListRow
        icon="plus"
        tone="accent"
        title={t('shared.tokens.create')}
        subtitle={t('shared.tokens.createDesc')}
        onPress={() =>
          onNewToken({
            needsPassword: twoStep || wasPasswordAsked,
            onPasswordAsked: () => setPasswordAsked(true),
            onAttempted: reload,
          })
        }
      />
    </RowGroup>
  );
}
