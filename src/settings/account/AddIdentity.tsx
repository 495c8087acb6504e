/** Adds a phone number or an e-mail address to the account, proved by a code that is sent there. */
import { useState } from 'react';
import { useCountdown } from '#/base/countdown';
import { countdownText } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { parseContact } from '#/model/people/contactInput';
import { auth } from '#/net/clients';
import { CardForm } from '#/settings/CardForm';
import { ServerWarning } from '#/settings/servers/ServerWarning';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import type { Reveal } from '#/ui/frame/reveal';
import { ListRow } from '#/ui/layout/ListRow';
import { Row } from '#/ui/layout/stacks';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { IDENTITIES, type IdentityKind, linkErrorText } from './identities';

/**
 * A contact is linked in two steps: a code is requested for an address, then typed in to confirm
 * it. `AddIdentity` swaps its row for `LinkForm`, which keeps the whole process in `useLinking`.
 * There `target` decides the step: it is set only after a request succeeds, and the field, the
 * button and the submit action all follow from it. One `action` runs every request, so they share
 * one busy state and one error.
 */
export interface AddIdentityProps {
  kind: IdentityKind;
  reveal: Reveal;
}

/**
 * The wait starts anew after each successful request, a resend included.
 */
const RESEND_MS = 30_000;
/**
 * Only a lower bound for enabling the button. Whether the code is right is decided by
 * `verifyLink`.
 */
const MIN_CODE = 4;

/**
 * Closing unmounts `LinkForm` and drops its state, so opening it again starts at the first step
 * with empty fields.
 */
export function AddIdentity(props: AddIdentityProps) {
  const [isOpen, setOpen] = useState(false);
  if (isOpen) return <LinkForm {...props} onClose={() => setOpen(false)} />;
  const title = t(IDENTITIES[props.kind].add);
  return <ListRow icon="plus" tone="accent" title={title} onPress={() => setOpen(true)} />;
}

function useLinking(kind: IdentityKind) {
  const [address, setAddress] = useState('');
  /** Where the code went; missing in the first step. */
  const [target, setTarget] = useState<string>();
  const [code, setCode] = useState('');
  const [resendIn, startWait] = useCountdown();
  const action = useAction();
  // Whitespace is removed before the code is counted and sent, so `12 34` passes as four
  // characters.
  const digits = code.replace(/\s/g, '');

  // A failed request returns early: the step, the target and the countdown stay as they were. A
  // first request shows its success by moving to the code step, but a resend changes no step, so
  // it needs the toast.
  async function requestCode(to: string, key: 'send' | 'resend') {
    const errorText = linkErrorText;
    if (!(await action.run(() => auth.requestLink(to), { key, errorText }))) return;
    setTarget(to);
    startWait(RESEND_MS);
    if (key === 'resend') toast(t('shared.link.sentTo', { to }));
  }
  // The kind must match too: an e-mail address typed into the phone form gets the error text, and
  // no request is made. What is sent is the parsed `contact.value`, not the text as typed.
  function send() {
    const contact = parseContact(address);
    if (contact?.kind === kind) void requestCode(contact.value, 'send');
    else action.setError(t(IDENTITIES[kind].invalid));
  }
  // The changed account replaces this form, so the toast can't wait for `onDone`.
  const link = () => auth.verifyLink(target!, digits).then(() => toast(t('shared.link.done')));

  // `target!` holds in both places: `link` becomes `submit` only when there is a target, and
  // `resend` is used only by `CodeStep`, which is shown only then.
  return {
    ...{ address, setAddress, target, code, setCode, resendIn, action },
    canSubmit: target ? digits.length >= MIN_CODE : address.trim() !== '',
    submit: target ? () => void action.run(link, { errorText: linkErrorText }) : send,
    resend: () => requestCode(target!, 'resend'),
    // The typed address is kept, so it can be corrected in the first step. The code is dropped
    // because it belongs to the former target.
    changeAddress() {
      action.reset();
      setTarget(undefined);
      setCode('');
    },
  };
}

type Linking = ReturnType<typeof useLinking>;

function LinkForm({ kind, reveal, onClose }: AddIdentityProps & { onClose(): void }) {
  const texts = IDENTITIES[kind];
  const linking = useLinking(kind);
  const { target, action } = linking;
  // The key combines step and error, so a change in either one reveals the form again. It starts
  // as `undefined undefined`, and its first half becomes the address once a code is sent.
  return (
    <CardForm reveal={reveal} id={kind} revealKey={`${target} ${action.error}`}>
      <Muted>{t(texts.hint)}</Muted>
      {target ? (
        <CodeStep linking={linking} target={target} />
      ) : (
        <Field
          autoFocus
          autoCapitalize="none"
          autoCorrect={false}
          {...texts.input}
          label={t(texts.label)}
          placeholder={t(texts.placeholder)}
          value={linking.address}
          onChangeText={linking.setAddress}
          onSubmitEditing={linking.submit}
        />
      )}
      <ErrorText>{action.error}</ErrorText>
      <ButtonRow>
        <Button variant="secondary" label={t('shared.link.cancel')} onPress={onClose} />
        <Button
          label={t(target ? 'shared.link.confirm' : 'shared.link.sendCode')}
          busy={action.busy && action.busyKey !== 'resend'}
          disabled={!linking.canSubmit}
          onPress={linking.submit}
        />
      </ButtonRow>
    </CardForm>
  );
}

/**
 * Resending is blocked during the countdown and while any request runs. A resend has its own busy
 * key, which `LinkForm` checks so that its confirm button doesn't look busy meanwhile. The button
 * to change the address adds the address to its spoken label, as its visible text alone doesn't
 * say what would change.
 */
function CodeStep({ linking, target }: { linking: Linking; target: string }) {
  const { resendIn, action } = linking;
  const change = t('mob.link.change');
  const time = countdownText(resendIn);
  return (
    <>
      <Row wrap>
        <AppText cap="none" style={{ flexGrow: 1, maxWidth: '100%' }}>
          {t('shared.link.sentTo', { to: target })}
        </AppText>
        <TextButton
          label={change}
          accessibilityLabel={`${change}: ${target}`}
          onPress={linking.changeAddress}
        />
      </Row>
      <ServerWarning about="link" />
      <Field
        autoFocus
        keyboardType="number-pad"
        autoComplete="one-time-code"
        label={t('shared.link.codeLabel')}
        value={linking.code}
        onChangeText={linking.setCode}
        onSubmitEditing={linking.submit}
      />
      <TextButton
        label={resendIn > 0 ? t('mob.auth.resendIn', { time }) : t('mob.auth.resend')}
        disabled={resendIn > 0 || action.busy}
        onPress={linking.resend}
      />
    </>
  );
}
