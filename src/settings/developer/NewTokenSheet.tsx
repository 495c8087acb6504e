/** Makes a bot token and shows it, once. The token is forgotten when the sheet closes. */

import { useState } from 'react';
import { t } from '#/i18n/t';
import { refusalOf } from '#/model/chats/refusals';
import { auth } from '#/net/clients';
import { PasswordField } from '#/settings/PasswordField';
import { MIN_PASSWORD } from '#/settings/refusalText';
import { Segmented } from '#/ui/choices/Segmented';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Label } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { copyWithToast } from '#/ui/overlays/copying';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { MONO } from '#/ui/theme/tokens';
import { alertTokenFailed } from './tokenTexts';

/**
 * The sheet never closes itself through these callbacks. Either may fire while the form is still
 * open, so the caller shouldn't treat them as the end.
 */
export interface NewTokenRequest {
  needsPassword: boolean;
  /** Two-step verification turned out to be on, perhaps from another device. */
  onPasswordAsked(): void;
  /** Also after a failure, because a token may exist although its answer was lost. */
  onAttempted(): void;
}

/**
 * Pairs of a lifetime in days and its text key. The number goes to createBotToken unchanged, and 0
 * is the choice labelled as never ending, which the sheet preselects.
 */
const LIFETIMES = [
  [0, 'shared.tokens.never'],
  [365, 'shared.tokens.year'],
  [90, 'shared.tokens.days90'],
] as const;

const copy = (token: string) => copyWithToast(token, t('shared.tokens.copied'));

export function NewTokenSheet(props: NewTokenRequest & { onClose(): void }) {
  const { onPasswordAsked, onAttempted, onClose } = props;
  // The prop gives only the first value. Later it is make that switches this on, when the server
  // asks for a password, so the field appears without reopening the sheet.
  const [needsPassword, setNeedsPassword] = useState(props.needsPassword);
  const [name, setName] = useState('');
  const [days, setDays] = useState(0);
  const [password, setPassword] = useState('');
  // Undefined while the form shows. Once set, the body and footer switch to the token view and the
  // sheet can be left only with the Done button. No other state holds the token, so unmounting
  // drops it.
  const [token, setToken] = useState<string>();
  const { run, busy } = useAction();

  async function make() {
    try {
      // The password is cleared only after success. After a refusal the name, lifetime and
      // password stay in place for another try.
      setToken((await auth.createBotToken(name.trim(), days, password)).token);
      setPassword('');
    } catch (error) {
      // This refusal isn't shown as an alert. The password field appears instead, and the user
      // submits the same form again.
      if (refusalOf(error).code === 'two_step_required') {
        setNeedsPassword(true);
        onPasswordAsked();
      } else alertTokenFailed(error);
    }
    // Placed after the catch so that it runs for both outcomes, while the sheet is still open.
    onAttempted();
  }

  // A name of three spaces trims to nothing and keeps the button disabled. When no password is
  // needed, the empty one is sent.
  const canMake = name.trim() !== '' && (!needsPassword || password.length >= MIN_PASSWORD);
  // The keyboard's submit key also lands here and isn't stopped by the disabled button, so the
  // condition must be tested again.
  const submit = () => canMake && run(make);
  return (
    <Sheet
      sticky
      title={t('shared.tokens.create')}
      // Closing by accident would leave a valid token that nobody has seen.
      closable={!busy && !token}
      onClose={onClose}
      footer={
        token ? (
          <ButtonRow>
            <Button
              variant="secondary"
              label={t('shared.tokens.copy')}
              onPress={() => copy(token)}
            />
            <Button label={t('shared.tokens.done')} onPress={onClose} />
          </ButtonRow>
        ) : (
          <Button
            label={t('shared.tokens.make')}
            busy={busy}
            disabled={!canMake}
            onPress={submit}
          />
        )
      }
    >
      {token ? (
        <ShownToken token={token} />
      ) : (
        <>
          <Field
            autoFocus
            label={t('shared.tokens.name')}
            placeholder={t('shared.tokens.namePlaceholder')}
            maxLength={60}
            value={name}
            onChangeText={setName}
            onSubmitEditing={submit}
          />
          <Lifetime days={days} onChange={setDays} />
          {needsPassword && (
            <PasswordField value={password} onChangeText={setPassword} onSubmitEditing={submit} />
          )}
        </>
      )}
    </Sheet>
  );
}

function Lifetime({ days, onChange }: { days: number; onChange(days: number): void }) {
  const label = t('shared.tokens.expiry');
  // The list holds keys, and the labels are looked up at each render.
  const options = LIFETIMES.map(([value, key]) => ({ value, label: t(key) }));
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <Segmented label={label} options={options} value={days} onChange={onChange} />
    </Stack>
  );
}

function ShownToken({ token }: { token: string }) {
  // The text is selectable, so the token can also be copied by hand.
  return (
    <>
      <Notice tone="warn">{t('shared.tokens.shown')}</Notice>
      <Card>
        <AppText selectable size="small" cap="none" style={{ fontFamily: MONO }}>
          {token}
        </AppText>
      </Card>
    </>
  );
}
