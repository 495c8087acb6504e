/** What the steps of the sign-in screen have in common. */

import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, type ButtonProps } from '#/ui/controls/Button';
import type { TextButtonProps } from '#/ui/controls/TextButton';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { space } from '#/ui/theme/tokens';
import type { SignIn } from './signIn';
import type { SignInMessage, SignInState } from './signInState';
import type { FieldInView } from './useFieldInView';

export interface StepProps {
  signIn: SignIn;
  state: SignInState;
  inView: FieldInView;
}

export interface FieldAreaProps {
  inView: FieldInView;
  message?: SignInMessage;
  /** Shown while there is no message. */
  hint?: string;
  children: ReactNode;
}

/** A field and the line under it, which keeps its height so that nothing below jumps. */
export function FieldArea({ inView, message, hint, children }: FieldAreaProps) {
  return (
    <View onLayout={inView.onFieldLayout} style={styles.field}>
      {children}
      <View style={styles.line}>
        {!message && !!hint && <Muted>{hint}</Muted>}
        <ErrorText>{message?.text}</ErrorText>
      </View>
    </View>
  );
}

export function MainButton({ inView, ...button }: ButtonProps & { inView: FieldInView }) {
  return (
    <View onLayout={inView.onButtonLayout} style={styles.button}>
      <Button {...button} />
    </View>
  );
}

/** A secondary action below the main button. */
export const TextLink = (props: TextButtonProps) => <TextButton {...props} style={styles.link} />;

const styles = StyleSheet.create({
  field: { marginTop: space.md },
  line: { minHeight: 18, marginTop: space.sm, paddingHorizontal: space.xxs },
  button: { marginTop: space.lg },
  link: { alignSelf: 'center' },
});
