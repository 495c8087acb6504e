/** The addresses through which outside systems post into a group. */
import { useState } from 'react';
import type { ChatId } from '#/base/ids';
import { formatDateTime } from '#/i18n/formats';
import { t, useT } from '#/i18n/t';
import { chatApi } from '#/net/clients';
import type { Integration } from '#/net/types';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { ListRow } from '#/ui/layout/ListRow';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { hookExample, integrationErrorText } from './integrationTexts';
import { LoadedRows, NAME_MAX, SecretBox } from './sectionParts';

/**
 * Creates, lists and revokes a chat's incoming webhooks, with the state in useIncomingHooks and
 * the drawing in IncomingHooks. They are apart so that the sheet can hold a fresh address above
 * its content and look at address and making.busy when it is closed. Creating a hook stores the
 * returned address, which stays on show until dropAddress. Failures of creating and revoking share
 * the one error text of making.
 */
const SECRET_TEXTS = {
  made: 'shared.hook.made',
  copy: 'shared.hook.copy',
  copied: 'shared.hook.copied',
  example: 'shared.hook.example',
} as const;

export function useIncomingHooks(conversationId: ChatId) {
  const list = useLoad((signal) => chatApi.integrations(conversationId, signal), [conversationId]);
  const making = useAction();
  const [name, setName] = useState('');
  const [address, setAddress] = useState<string>();

  function create() {
    // The keyboard's submit gets here without passing the disabled button, so a blank name is
    // stopped again.
    if (!name.trim()) return;
    void making.run(() => chatApi.createIntegration(conversationId, name.trim()), {
      errorText: integrationErrorText,
      // The name is cleared here and not before the request, so a failed attempt leaves it in the
      // field for another try.
      onDone({ url }) {
        setAddress(url);
        setName('');
        void list.reload();
      },
    });
  }

  // Calls the server outside making.run, so making serves only as the place for the error: the old
  // text is cleared by hand once the user has confirmed, and a failure puts a new one there.
  async function revoke({ id, name: revoked }: Integration) {
    const label = t('shared.hook.revoke');
    const question = t('shared.hook.revokeAsk', { name: revoked });
    if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
    making.setError();
    // With both handlers in one then, the second sees only a failed revocation; an error from
    // reloading the list would not be reported as one.
    await chatApi
      .revokeIntegration(id)
      .then(list.reload, (error) => making.setError(integrationErrorText(error)));
  }

  return {
    list,
    making,
    name,
    setName,
    address,
    dropAddress: () => setAddress(undefined),
    create,
    revoke,
  };
}

export interface IncomingHooksProps {
  /**
   * Comes from the parent instead of being created here, so that the address and the typed name
   * outlive this component.
   */
  hooks: ReturnType<typeof useIncomingHooks>;
  /**
   * When false, the list is still shown, but without the form and the revoke buttons.
   */
  canManage: boolean;
}

const lastUse = ({ lastUsedAt }: Integration) =>
  lastUsedAt
    ? t('shared.hook.lastUsed', { time: formatDateTime(new Date(lastUsedAt)) })
    : t('shared.hook.never');

export function IncomingHooks({ hooks, canManage }: IncomingHooksProps) {
  const t = useT();
  const { address, name, making, create } = hooks;
  // The spoken label adds the hook's name, since the visible one is the same on each row.
  const revokeButton = (hook: Integration) => (
    <TextButton
      size="small"
      tone="danger"
      label={t('shared.hook.revoke')}
      accessibilityLabel={`${t('shared.hook.revoke')}: ${hook.name}`}
      onPress={() => hooks.revoke(hook)}
    />
  );
  return (
    <>
      {!!address && (
        <SecretBox
          secret={address}
          example={hookExample(address)}
          texts={SECRET_TEXTS}
          onDone={hooks.dropAddress}
        />
      )}
      {canManage && (
        <>
          <Field
            label={t('shared.hook.name')}
            placeholder={t('shared.hook.namePlaceholder')}
            maxLength={NAME_MAX}
            value={name}
            onChangeText={hooks.setName}
            onSubmitEditing={create}
          />
          <Button
            label={t('shared.hook.create')}
            disabled={!name.trim()}
            busy={making.busy}
            onPress={create}
          />
        </>
      )}
      <ErrorText>{making.error}</ErrorText>
      <LoadedRows load={hooks.list} empty={t('shared.hook.empty')}>
        {(hook) => (
          <ListRow
            key={hook.id}
            title={hook.name}
            subtitle={lastUse(hook)}
            numberOfLines={1}
            actions={canManage && revokeButton(hook)}
          />
        )}
      </LoadedRows>
    </>
  );
}
