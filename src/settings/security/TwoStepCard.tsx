/** Turns the account's two-step password on, changes it, or turns it off. */
import { useState } from 'react';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { auth } from '#/net/clients';
import { CardForm } from '#/settings/CardForm';
import { PasswordField } from '#/settings/PasswordField';
import { MIN_PASSWORD, PASSWORD_REFUSALS, refusalText } from '#/settings/refusalText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import type { Reveal } from '#/ui/frame/reveal';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';

export interface TwoStepCardProps {
  isOn: boolean;
  reveal: Reveal;
}

type FormProps = TwoStepCardProps & { onClose(): void };

/**
 * The spread comes first, so the invalid_password entry here wins over one of the same name in
 * PASSWORD_REFUSALS.
 */
const REFUSALS = { ...PASSWORD_REFUSALS, invalid_password: 'shared.twoStep.rule' } as const;
const errorText = (error: unknown) => refusalText(error, REFUSALS, 'shared.twoStep.failed');

/**
 * The card reads isOn but never sets it: after a successful change, the status row and the offered
 * actions follow only when the parent passes a new value.
 */
export function TwoStepCard(props: TwoStepCardProps) {
  const { isOn } = props;
  // One mode for both forms means that they can't be open together. Closing a form unmounts it,
  // which drops the typed passwords, and the action rows come back.
  const [mode, setMode] = useState<'none' | 'set' | 'off'>('none');
  const onClose = () => setMode('none');
  return (
    <RowGroup title={t('web.onb.set.sec.twoStep')} help={t('shared.twoStep.warn')}>
      <ListRow
        icon={isOn ? 'shieldCheck' : 'shield'}
        title={t(isOn ? 'shared.twoStep.on' : 'shared.twoStep.off')}
      />
      {mode === 'set' && <SetForm {...props} onClose={onClose} />}
      {mode === 'off' && <OffForm {...props} onClose={onClose} />}
      {mode === 'none' && (
        <ListRow
          icon="key"
          tone="accent"
          title={t(isOn ? 'shared.twoStep.change' : 'shared.twoStep.turnOn')}
          onPress={() => setMode('set')}
        />
      )}
      {mode === 'none' && isOn && (
        <ListRow
          icon="unlock"
          tone="danger"
          title={t('shared.twoStep.turnOff')}
          onPress={() => setMode('off')}
        />
      )}
    </RowGroup>
  );
}

/**
 * State and sending shared by both forms. The request and its toast form one promise chain, so the
 * toast follows a success directly, while onDone and errorText are handed to action.run. OffForm
 * uses only the password and leaves the repeated text empty.
 */
function usePasswordForm(onDone: () => void) {
  const [texts, setTexts] = useState({ password: '', repeated: '' });
  const action = useAction();
  return {
    ...texts,
    action,
    // Gives the props to spread into a PasswordField: field('password') yields that text and a
    // handler that changes only that text.
    field: (name: keyof typeof texts) => ({
      value: texts[name],
      onChangeText(text: string) {
        // Updating from the old state keeps the other field's text, even when both change before
        // the next render.
        setTexts((old) => ({ ...old, [name]: text }));
        // Typing in either field clears the message of the previous attempt, which no longer fits
        // the new text.
        action.setError();
      },
    }),
    /** A success is announced even if the form was cancelled meanwhile. */
    send: (request: (password: string) => Promise<unknown>, doneKey: TextKey) =>
      action.run(() => request(texts.password).then(() => toast(t(doneKey))), {
        onDone,
        errorText,
      }),
  };
}

function SetForm({ isOn, reveal, onClose }: FormProps) {
  const { password, repeated, field, action, send } = usePasswordForm(onClose);
  // Both the button and the keyboard's submit key end up here, so the checks can't rest on the
  // button. Length is tested first: a password that is too short and also repeated wrongly gets
  // only the rule message. The request is sent only when both checks pass, and isOn merely picks
  // the wording of the success toast.
  function submit() {
    if (password.length < MIN_PASSWORD) action.setError(t('shared.twoStep.rule'));
    else if (password !== repeated) action.setError(t('shared.twoStep.mismatch'));
    else void send(auth.setTwoStep, isOn ? 'shared.twoStep.changed' : 'shared.twoStep.on');
  }
  return (
    <CardForm reveal={reveal} id="twoStep" revealKey={action.error}>
      <PasswordField
        autoFocus
        autoComplete="new-password"
        label={t('shared.twoStep.new')}
        hint={t('shared.twoStep.rule')}
        {...field('password')}
      />
      <PasswordField
        autoComplete="new-password"
        label={t('shared.twoStep.repeat')}
        onSubmitEditing={submit}
        {...field('repeated')}
      />
      <ErrorText>{action.error}</ErrorText>
      <ButtonRow>
        <Button variant="secondary" label={t('web.lock.cancel')} onPress={onClose} />
        <Button
          label={t(isOn ? 'shared.twoStep.save' : 'shared.twoStep.turnOn')}
          busy={action.busy}
          onPress={submit}
        />
      </ButtonRow>
    </CardForm>
  );
}

function OffForm({ reveal, onClose }: FormProps) {
  const { password, field, action, send } = usePasswordForm(onClose);
  // A password of exactly MIN_PASSWORD characters is enough. Whether it is the right one is left
  // to the request.
  const isReady = password.length >= MIN_PASSWORD;
  // The keyboard's submit key isn't held back by the disabled button, so readiness is tested here
  // again. A password that is too short does nothing and shows no message.
  const submit = () => isReady && send(auth.clearTwoStep, 'shared.twoStep.off');
  return (
    <CardForm reveal={reveal} id="twoStep" revealKey={action.error}>
      <PasswordField autoFocus onSubmitEditing={submit} {...field('password')} />
      <ErrorText>{action.error}</ErrorText>
      <ButtonRow>
        <Button variant="secondary" label={t('web.lock.cancel')} onPress={onClose} />
        <Button
          variant="danger"
          label={t('shared.twoStep.turnOff')}
          busy={action.busy}
          disabled={!isReady}
          onPress={submit}
        />
      </ButtonRow>
    </CardForm>
  );
}
