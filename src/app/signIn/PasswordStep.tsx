/** The extra password of an account with two-step verification. */

import { useEffect, useRef, useState } from 'react';
import { StyleSheet, type TextInput } from 'react-native';
import { useT } from '#/i18n/t';
import { ServerWarning } from '#/settings/servers/ServerWarning';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { TextField } from '#/ui/fields/TextField';
import { space } from '#/ui/theme/tokens';
import { canSendPassword, PASSWORD_MAX } from './signInState';
import { FieldArea, MainButton, type StepProps, TextLink } from './stepParts';

/**
 * Both the keyboard and the button end in `submitPassword`, which does nothing unless
 * `canSendPassword` agrees. A failed attempt empties the password, so the button is disabled again
 * until something is typed. The link back stays enabled while a password is being checked, because
 * `back` can be called during a request.
 */
export function PasswordStep({ signIn, state, inView }: StepProps) {
  const t = useT();
  const { password, message, isBusy } = state;
  // Kept here and not in the sign-in state, so the password is hidden again whenever this step is
  // mounted anew.
  const [isShown, setShown] = useState(false);
  const field = useRef<TextInput>(null);
  // Brings the cursor back after a refusal, for instance when the button was tapped and the field
  // had lost focus. Typing clears the message, so the next refusal changes `message` again and the
  // effect runs again. When the message is merely cleared, nothing is focused.
  useEffect(() => {
    if (message) field.current?.focus();
  }, [message]);
  return (
    <>
      <ServerWarning about="password" />
      <FieldArea inView={inView} message={message} hint={t('shared.twoStep.rule')}>
        <TextField
          ref={field}
          autoFocus
          secureTextEntry={!isShown}
          autoCapitalize="none"
          autoCorrect={false}
          autoComplete="current-password"
          blurOnSubmit={false}
          maxLength={PASSWORD_MAX}
          aria-label={t('shared.twoStep.placeholder')}
          placeholder={t('shared.twoStep.placeholder')}
          value={password}
          invalid={message?.isFieldError}
          onChangeText={signIn.typePassword}
          onSubmitEditing={signIn.submitPassword}
          end={
            <IconButton
              icon={isShown ? 'eyeOff' : 'eye'}
              label={t(isShown ? 'mob.auth.hidePassword' : 'mob.auth.showPassword')}
              onPress={() => setShown(!isShown)}
            />
          }
        />
      </FieldArea>
      <MainButton
        inView={inView}
        label={t('shared.twoStep.next')}
        busy={isBusy}
        disabled={!isBusy && !canSendPassword(state)}
        onPress={signIn.submitPassword}
      />
      <AppText size="small" tone="fg-2" style={styles.hint}>
        {t('mob.auth.twoStepForgot')}
      </AppText>
      <TextLink label={t('mob.auth.change')} onPress={signIn.back} />
    </>
  );
}

const styles = StyleSheet.create({
  hint: { marginTop: space.lg, marginBottom: space.sm, textAlign: 'center' },
});
