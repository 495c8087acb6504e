/** Creates, replaces and revokes a key. The last two stop its senders, so they ask first. */
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import { ButtonRow } from '#/ui/controls/Button';

/**
 * A record over fixed names, so a set that lacks one of the five texts doesn't compile.
 */
type KeyTexts = Record<
  'create' | 'replace' | 'replaceQuestion' | 'revoke' | 'revokeQuestion',
  TextKey
>;

/**
 * The questions belong to replacing and revoking. Creating a first key has none, as there is no
 * older key to lose.
 */
export const WEBHOOK_KEY_TEXTS: KeyTexts = {
  create: 'shared.modules.webhookCreate',
  replace: 'shared.modules.webhookRotate',
  replaceQuestion: 'shared.modules.webhookRotateConfirm',
  revoke: 'shared.modules.webhookRevoke',
  revokeQuestion: 'shared.modules.webhookRevokeConfirm',
};

export const SYNC_KEY_TEXTS: KeyTexts = {
  create: 'shared.modules.businessKeyCreate',
  replace: 'shared.modules.businessKeyRotate',
  replaceQuestion: 'shared.modules.businessRotateConfirm',
  revoke: 'shared.modules.businessKeyRevoke',
  revokeQuestion: 'shared.modules.businessRevokeConfirm',
};

/**
 * Holds no key itself: the parent performs the requests and passes the outcome back through
 * `connected` and `busy`.
 */
export interface KeyButtonsProps {
  texts: KeyTexts;
  connected: boolean;
  /**
   * Disables both buttons, so that a second request can't start while one runs.
   */
  busy: boolean;
  /** Also governs replacing. */
  canCreate?: boolean;
  /**
   * Called for a first key and for a replacement alike. The handler has to cover both.
   */
  onCreate(): void;
  onRevoke(): void;
}

/**
 * One button serves for creating and replacing, and `connected` decides its text, its look and
 * whether it has a question. With `connected` true and `canCreate` false, replacing is disabled
 * but revoking still works, so a key can be withdrawn even when no new one may be made. Leaving
 * `canCreate` out permits creating.
 */
export function KeyButtons(props: KeyButtonsProps) {
  const { texts, connected, busy, canCreate = true, onCreate, onRevoke } = props;
  const t = useT();
  return (
    <ButtonRow>
      <ConfirmButton
        destructive
        icon="key"
        variant={connected ? 'secondary' : 'primary'}
        label={t(connected ? texts.replace : texts.create)}
        question={connected ? t(texts.replaceQuestion) : undefined}
        disabled={busy || !canCreate}
        onPress={onCreate}
      />
      {connected && (
        <ConfirmButton
          destructive
          variant="danger-ghost"
          label={t(texts.revoke)}
          question={t(texts.revokeQuestion)}
          disabled={busy}
          onPress={onRevoke}
        />
      )}
    </ButtonRow>
  );
}
