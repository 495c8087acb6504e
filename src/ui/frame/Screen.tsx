/** The frame of a tab's screen: the title above, the screen's content below. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { useTheme } from '#/ui/theme/theme';
import { fontSize } from '#/ui/theme/tokens';

export interface ScreenProps {
  title: string;
  children?: ReactNode;
  /** Stands at the right end of the header. */
  right?: ReactNode;
  onBack?(): void;
  backLabel?: string;
}

/** The bottom inset is the tab bar's. */
export function Screen({ title, children, right, onBack, backLabel }: ScreenProps) {
  const { c } = useTheme();
  const { top, left, right: rightInset } = useSafeAreaInsets();
  return (
    <View
      style={[
        styles.screen,
        {
          backgroundColor: c.surface,
          paddingTop: top,
          paddingLeft: left,
          paddingRight: rightInset,
        },
      ]}
    >
      <View style={[styles.header, !!onBack && styles.withBack]}>
        {onBack && <IconButton icon="back" label={backLabel ?? ''} color={c.fg} onPress={onBack} />}
        <AppText
          role="heading"
          numberOfLines={1}
          size={onBack ? fontSize.display : 26}
          weight="600"
          style={styles.title}
        >
          {title}
        </AppText>
        {right}
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  header: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingLeft: 18,
    paddingRight: 8,
    paddingVertical: 6,
  },
  withBack: { paddingLeft: 6 },
  title: { flex: 1 },
});
