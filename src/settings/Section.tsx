/** Settings that belong together: a heading, a card with the settings, and a note below. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

/**
 * A title, the content and an optional note are stacked with a fixed gap. The content is wrapped
 * in a `SectionCard` unless `isBare` is set, in which case it is placed as it comes.
 */
export interface SectionProps {
  title: string;
  note?: string;
  /** The content brings its own frame. */
  isBare?: boolean;
  children: ReactNode;
}

export function Section({ title, note, isBare, children }: SectionProps) {
  return (
    <View style={styles.section}>
      <AppText role="heading" size="meta" weight="700" tone="fg-3" style={styles.title}>
        {title}
      </AppText>
      {isBare ? children : <SectionCard>{children}</SectionCard>}
      {note && (
        <AppText size="meta" tone="fg-3" cap="none" style={styles.note}>
          {note}
        </AppText>
      )}
    </View>
  );
}

/**
 * The background comes from the theme at render time, so it is set inline rather than in the
 * static styles.
 */
export function SectionCard({ children }: { children: ReactNode }) {
  const { c } = useTheme();
  return <View style={[styles.card, { backgroundColor: c['surface-2'] }]}>{children}</View>;
}

/**
 * `overflow: 'hidden'` clips the content to the rounded corners of the card. Without it, a row
 * with its own background would show square corners.
 */
const styles = StyleSheet.create({
  section: { gap: 8 },
  title: { paddingHorizontal: 4, textTransform: 'uppercase', letterSpacing: 0.5 },
  card: { borderRadius: radius.lg, overflow: 'hidden' },
  note: { paddingHorizontal: 4, lineHeight: 18 },
});
