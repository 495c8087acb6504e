/** The recurring kinds of text: headings, labels, hints, errors and labelled values. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { MONO, space, TOUCH } from '#/ui/theme/tokens';
import type { AppTextProps } from './AppText';
import { AppText } from './AppText';

/**
 * The caller's props are spread last, so they can replace the size, weight or tone set here. The
 * same holds for `Muted` and `ErrorText`.
 */
export const Label = (props: AppTextProps) => (
  <AppText size="small" weight="500" tone="fg-2" {...props} />
);

export const Muted = (props: AppTextProps) => (
  <AppText size="small" tone="fg-3" cap="none" {...props} />
);

/** Announced when it appears. Renders nothing without a text. */
export function ErrorText(props: AppTextProps) {
  // An empty string counts as no text too, so a caller can pass its error state straight in.
  if (!props.children) return null;
  return (
    <AppText role="alert" aria-live="polite" size="small" tone="danger" cap="none" {...props} />
  );
}

/**
 * The keys are the values that the `size` prop of `Heading` accepts, as its type is derived from
 * this object. An entry added here widens the prop by itself.
 */
const HEADING_SIZES = { small: 'input', medium: 'lead', large: 'heading' } as const;

export interface HeadingProps {
  children: ReactNode;
  right?: ReactNode;
  size?: keyof typeof HEADING_SIZES;
}

export function Heading({ children, right, size = 'medium' }: HeadingProps) {
  // The height is a minimum, so a heading that wraps can grow. The text takes all the free width,
  // which pushes `right` to the end of the row.
  return (
    <View style={[styles.heading, { minHeight: size === 'small' ? 32 : TOUCH }]}>
      <AppText heading={2} size={HEADING_SIZES[size]} weight="600" style={styles.fill}>
        {children}
      </AppText>
      {right}
    </View>
  );
}

export interface DetailProps {
  label: string;
  value: string;
  mono?: boolean;
  selectable?: boolean;
}

export function Detail({ label, value, mono, selectable }: DetailProps) {
  // Only the value can be made selectable; the label is a separate text.
  return (
    <View style={styles.detail}>
      <Muted>{label}</Muted>
      <AppText
        size={mono ? 'small' : 'body'}
        cap="none"
        selectable={selectable}
        style={mono && styles.mono}
      >
        {value}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  fill: { flex: 1 },
  detail: { gap: space.xxs },
  mono: { fontFamily: MONO },
});
