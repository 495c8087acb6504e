/** Deletes the account, after a typed word and the two-step password if there is one. */
import { useState } from 'react';
import { t } from '#/i18n/t';
import { CardForm } from '#/settings/CardForm';
import { PasswordField } from '#/settings/PasswordField';
import { MIN_PASSWORD, PASSWORD_REFUSALS, refusalText } from '#/settings/refusalText';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import type { Reveal } from '#/ui/frame/reveal';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useAction } from '#/ui/state/useAction';

/**
 * Deletion needs a typed word and, with two-step on, a password before `onDelete` is called. The
 * card begins as a single row, and a press swaps in `DeleteForm`; cancelling unmounts it, which
 * discards what was typed. The deletion runs through `useAction`, and its error is both shown and
 * used as the reveal key, so a new message scrolls the form into view. Nothing happens here after
 * a success: what follows is left to `onDelete`.
 */
export interface DeleteAccountCardProps {
  twoStep: boolean;
  reveal: Reveal;
  onDelete(password: string): Promise<void>;
}

const errorText = (error: unknown) =>
  refusalText(error, PASSWORD_REFUSALS, 'shared.deleteAccount.failed');

export function DeleteAccountCard(props: DeleteAccountCardProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <RowGroup danger title={t('shared.deleteAccount.title')}>
      {isOpen ? (
        <DeleteForm {...props} onCancel={() => setOpen(false)} />
      ) : (
        <ListRow
          icon="trash"
          tone="danger"
          title={t('shared.deleteAccount.action')}
          onPress={() => setOpen(true)}
        />
      )}
    </RowGroup>
  );
}

function DeleteForm(props: DeleteAccountCardProps & { onCancel(): void }) {
  const { twoStep, reveal, onDelete, onCancel } = props;
  const [{ typed, password }, setForm] = useState({ typed: '', password: '' });
  const { run, busy, error, setError } = useAction();
  const word = t('shared.deleteAccount.word');
  // The typed word is trimmed and put in upper case, so ` delete ` matches `DELETE`. The
  // translated word is compared as it stands, so each translation must be in upper case. A short
  // password shows no message; the button just stays disabled.
  const isReady =
    typed.trim().toUpperCase() === word && (!twoStep || password.length >= MIN_PASSWORD);
  // Given a field name, it returns the handler for that field. The updater starts from the latest
  // state, so writing one field can't undo a change to the other. The error is reset as well,
  // since it spoke of the values before the edit.
  const edit = (field: 'typed' | 'password') => (text: string) => {
    setForm((form) => ({ ...form, [field]: text }));
    setError();
  };
  // Without two-step the password field isn't shown, and `onDelete` receives the initial empty
  // string.
  return (
    <CardForm reveal={reveal} id="delete" revealKey={error}>
      <AppText cap="none">{t('shared.deleteAccount.warn')}</AppText>
      <Field
        label={t('shared.deleteAccount.type', { word })}
        autoCapitalize="characters"
        autoCorrect={false}
        value={typed}
        onChangeText={edit('typed')}
      />
      {twoStep && <PasswordField value={password} onChangeText={edit('password')} />}
      <ErrorText>{error}</ErrorText>
      <Button
        variant="danger"
        label={t('shared.deleteAccount.confirm')}
        busy={busy}
        disabled={!isReady}
        onPress={() => run(() => onDelete(password), { errorText })}
      />
      <Button variant="secondary" label={t('web.lock.cancel')} onPress={onCancel} />
    </CardForm>
  );
}
