import type { TextInputProps } from 'react-native';

export interface GrowingFieldProps extends Omit<TextInputProps, 'multiline'> {
  ref?(field: { focus(): void } | null): void;
  minHeight: number;
  maxHeight: number;

  // Only the browser calls these three: React Native doesn't report hardware keys.

  /** A hardware keyboard's way to send; software keyboards write a new line. */
  onEnter?(): void;
  /** Completes what is being typed; false when there is nothing to complete. */
  onTab?(): boolean;
  /** Closes what belongs to the field; false when nothing is open. */
  onEscape?(): boolean;
}
