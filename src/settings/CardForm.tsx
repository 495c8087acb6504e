/** A form that opens inside a group of rows, and is scrolled into view. */
import { type ReactNode, useEffect } from 'react';
import { StyleSheet } from 'react-native';
import { type Reveal, RevealBlock } from '#/ui/frame/reveal';
import { Stack } from '#/ui/layout/stacks';
import { GUTTER } from '#/ui/theme/tokens';

export interface CardFormProps {
  reveal: Reveal;
  id: string;
  /** The form is revealed again whenever this changes: its step, its error. */
  revealKey?: string;
  children: ReactNode;
}

export function CardForm({ reveal, id, revealKey, children }: CardFormProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: `revealKey` exists to repeat the effect.
  useEffect(() => reveal.ask(id), [reveal, id, revealKey]);
  return (
    <RevealBlock reveal={reveal} id={id}>
      <Stack style={styles.form}>{children}</Stack>
    </RevealBlock>
  );
}

const styles = StyleSheet.create({ form: { padding: GUTTER } });
