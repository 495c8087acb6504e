/**
 * Every shared control in each of its states, for looking at while one changes them.
 * Opened in development only; its texts are for developers and stay untranslated.
 */

import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { appearance } from '#/platform/appearance';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { DialogHost } from '#/ui/overlays/DialogHost';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';

import { Cards, Feedback, Rows } from './gallery/content';
import { Pictures, Tokens } from './gallery/foundations';
import { Frames, Overlays } from './gallery/frames';
import { Buttons, Choices, Dates, Fields } from './gallery/inputs';

/** `children` are further galleries, shown below the controls. */
export function GalleryScreen({ children }: { children?: ReactNode }) {
  // The page takes its background from `c`, and `name` decides what the button does: while it is
  // 'dark' the button shows a sun and asks for 'light', otherwise it shows a moon and asks for
  // 'dark'. The provider gets zero metrics to start from, so the controls are drawn at once
  // instead of waiting for the first measurement. `DialogHost` stands after the `ScrollView`, so
  // it doesn't scroll with the page, but inside the provider, so it can still read the insets.
  const { c, name } = useTheme();
  return (
    <SafeAreaProvider
      initialMetrics={{
        frame: { x: 0, y: 0, width: 0, height: 0 },
        insets: { top: 0, right: 0, bottom: 0, left: 0 },
      }}
    >
      <ScrollView role="main" style={{ backgroundColor: c.bg }} contentContainerStyle={styles.page}>
        <View style={styles.head}>
          <AppText heading={1} size="display" weight="700" style={styles.fill}>
            Controls
          </AppText>
          <IconButton
            icon={name === 'dark' ? 'sun' : 'moon'}
            label="Light or dark"
            onPress={() => appearance.setScheme(name === 'dark' ? 'light' : 'dark')}
          />
        </View>
        <View style={styles.cards}>
          <Buttons />
          <Fields />
          <Choices />
          <Dates />
          <Rows />
          <Cards />
          <Feedback />
          <Frames />
          <Overlays />
          <Pictures />
          <Tokens />
        </View>
        {children}
      </ScrollView>
      <DialogHost />
    </SafeAreaProvider>
  );
}

/**
 * `page` centres its children, which would shrink them to their content, so `head` and `cards` ask
 * for the full width and share one limit of 1100 to stay aligned.
 */
const styles = StyleSheet.create({
  page: { padding: GUTTER, alignItems: 'center' },
  head: { flexDirection: 'row', alignItems: 'center', width: '100%', maxWidth: 1100 },
  fill: { flex: 1 },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: space.lg, width: '100%', maxWidth: 1100 },
});
