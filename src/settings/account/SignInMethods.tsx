/** The account's phone number and e-mail address. One of the two must always remain. */
import { t } from '#/i18n/t';
import { formatPhone } from '#/model/people/contactInput';
import { auth } from '#/net/clients';
import type { AccountUser } from '#/net/types';
import { refusalText } from '#/settings/refusalText';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import type { Reveal } from '#/ui/frame/reveal';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { AddIdentity } from './AddIdentity';
import { IDENTITIES, type IdentityKind } from './identities';

/**
 * Splits the kinds of identity into those the account has and those it lacks, and shows a row for
 * each of the first, then an AddIdentity for each of the second. The remove button appears only
 * while both are linked. Removing asks first, then calls the server and reports the outcome; the
 * rows themselves change when a new account record arrives as a prop.
 */
const KINDS: readonly IdentityKind[] = ['phone', 'email'];
/**
 * The refusals that have a text of their own. The server can still answer that an identity is the
 * last one, for example when the other was removed on another device after this record was read.
 */
const REFUSALS = {
  reauth_required: 'shared.link.reauth',
  identity_last: 'shared.link.last',
} as const;

/**
 * The value is passed along so that the question can name exactly what will be removed.
 */
async function removeIdentity(kind: IdentityKind, what: string) {
  const label = t('shared.link.remove');
  const question = t('shared.link.confirmRemove', { what });
  if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
  try {
    await auth.unlink(kind);
    toast(t('shared.link.removed'));
  } catch (error) {
    const reason = refusalText(error, REFUSALS, 'shared.link.removeFailed');
    Alert.alert(t('mob.settings.identityRemoveFailedTitle'), reason);
  }
}

export function SignInMethods({ me, reveal }: { me: AccountUser; reveal: Reveal }) {
  // Filtering KINDS keeps the phone ahead of the e-mail address. With just a phone number, linked
  // is ['phone'], missing is ['email'] and the row can't be removed. An empty string counts as
  // missing, and this filter is what justifies the non-null assertion below.
  const linked = KINDS.filter((kind) => me[kind]);
  const missing = KINDS.filter((kind) => !me[kind]);
  return (
    <RowGroup title={t('shared.link.title')}>
      {linked.map((kind) => (
        <IdentityRow key={kind} kind={kind} value={me[kind]!} canRemove={linked.length > 1} />
      ))}
      {missing.map((kind) => (
        <AddIdentity key={kind} kind={kind} reveal={reveal} />
      ))}
    </RowGroup>
  );
}

/**
 * The value is part of the button's spoken label, since two rows would otherwise offer the same
 * "remove".
 */
function IdentityRow(props: { kind: IdentityKind; value: string; canRemove: boolean }) {
  const { kind, value, canRemove } = props;
  const remove = t('shared.link.remove');
  return (
    <ListRow
      icon={IDENTITIES[kind].icon}
      title={t(IDENTITIES[kind].label)}
      subtitle={
        <AppText selectable tone="fg-2">
          {formatPhone(value)}
        </AppText>
      }
      actions={
        canRemove && (
          <TextButton
            tone="danger"
            label={remove}
            accessibilityLabel={`${remove}: ${value}`}
            onPress={() => removeIdentity(kind, value)}
          />
        )
      }
    />
  );
}
