/** What the steps of the sign-in screen have in common. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Button, type ButtonProps } from '#/ui/controls/Button';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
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
  /** Stands in the place of the message while there is none. */
  hint?: string;
  children: ReactNode;
}

/** A field and the line under it, which keeps its height so that nothing below jumps. */
export function FieldArea({ inView, message, hint, children }: FieldAreaProps) {
  return (
    <View onLayout={inView.onFieldLayout} style={styles.field}>
      {children}
      <View style={styles.line}>
        {!message && !!hint && (
          <AppText size="small" tone="fg-3">
            {hint}
          </AppText>
        )}
        <AppText
          size="small"
          tone="danger"
          role={message && 'alert'}
          aria-live="polite"
          style={!message && styles.none}
        >
          {message?.text}
        </AppText>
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

export interface TextLinkProps {
  label: string;
  onPress(): void;
  disabled?: boolean;
}

/** A quiet way out of a step. */
export function TextLink({ label, onPress, disabled }: TextLinkProps) {
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      aria-disabled={!!disabled}
      disabled={disabled}
      onPress={onPress}
      style={styles.link}
    >
      <AppText
        size="body"
        weight="500"
        style={[styles.linkText, { color: disabled ? c['fg-3'] : c.accent }]}
      >
        {label}
      </AppText>
    </Tap>
  );
}

const styles = StyleSheet.create({
  field: { marginTop: 12 },
  line: { minHeight: 18, marginTop: 8, paddingHorizontal: 2 },
  none: { height: 0 },
  button: { marginTop: 16 },
  link: {
    minHeight: 44,
    alignSelf: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  linkText: { textAlign: 'center', fontVariant: ['tabular-nums'] },
});
