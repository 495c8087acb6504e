/**
 * The step that asks for the code. Typing the last digit submits it, and typing after a refusal
 * replaces it.
 */

import { useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, type TextInput } from 'react-native';
import { countdownText } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { ServerWarning } from '#/settings/servers/ServerWarning';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { TextField } from '#/ui/fields/TextField';
import { space } from '#/ui/theme/tokens';
import { CODE_LENGTH, canVerifyCode } from './signInState';
import { FieldArea, MainButton, type StepProps, TextLink } from './stepParts';

const WHOLE = { start: 0, end: CODE_LENGTH };

export function CodeStep({ signIn, state, inView }: StepProps) {
  const t = useT();
  const { code, message, isBusy, resendIn } = state;
  const isRefused = !!message?.isFieldError;
  const field = useRef<TextInput>(null);
  const [selection, setSelection] = useState<typeof WHOLE>();
  // Selected together with the error: a digit typed in between would cancel the selection.
  useLayoutEffect(() => {
    if (!isRefused) return;
    field.current?.focus();
    setSelection(WHOLE);
  }, [isRefused]);
  return (
    <>
      <ServerWarning about="code" />
      <FieldArea inView={inView} message={message}>
        <FieldLabel top={space.sm}>{t('mob.auth.codeLabel')}</FieldLabel>
        <TextField
          ref={field}
          autoFocus
          keyboardType="number-pad"
          autoComplete="one-time-code"
          blurOnSubmit={false}
          aria-label={t('mob.auth.codeLabel')}
          value={code}
          invalid={isRefused}
          selection={selection}
          // Select the code only once; after that the user controls the cursor.
          onSelectionChange={() => setSelection(undefined)}
          onChangeText={(text) => {
            setSelection(undefined);
            void signIn.typeCode(text);
          }}
          onSubmitEditing={signIn.submitCode}
          inputStyle={styles.digits}
        />
      </FieldArea>
      <MainButton
        inView={inView}
        label={t('mob.auth.verify')}
        busy={isBusy}
        disabled={!isBusy && !canVerifyCode(state)}
        onPress={signIn.submitCode}
      />
      <TextLink
        label={
          resendIn > 0
            ? t('mob.auth.resendIn', { time: countdownText(resendIn) })
            : t('mob.auth.resend')
        }
        disabled={resendIn > 0 || isBusy}
        onPress={signIn.resendCode}
      />
      <TextLink label={t('mob.auth.change')} onPress={signIn.back} />
    </>
  );
}

const SPACING = 10;

const styles = StyleSheet.create({
  digits: {
    // The letter spacing after the last digit would push the digits off centre.
    paddingLeft: space.md + SPACING,
    fontSize: 28,
    fontWeight: '600',
    letterSpacing: SPACING,
    textAlign: 'center',
    fontVariant: ['tabular-nums'],
  },
});
