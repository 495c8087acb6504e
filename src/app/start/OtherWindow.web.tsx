/**
 * What a second window of the same browser shows until the first has closed. No stored setting can
 * be read yet, so it uses the browser's language and colour scheme.
 */

import { StyleSheet, Text, View } from 'react-native';
import { detectLocale } from '#/i18n/locale';
import { appearance } from '#/platform/appearance';
import { colors, fontSize, space } from '#/ui/theme/tokens';

const TEXTS = {
  en: {
    title: 'Quelmor is open in another window',
    body: 'Close that one to go on here.',
  },
  id: {
    title: 'Quelmor terbuka di jendela lain',
    body: 'Tutup jendela itu untuk lanjut di sini.',
  },
};

export function OtherWindow() {
  const c = colors[appearance.scheme()];
  const { title, body } = TEXTS[detectLocale(navigator.languages)];
  return (
    <View role="status" style={[styles.screen, { backgroundColor: c.bg }]}>
      <Text role="heading" style={[styles.title, { color: c.fg }]}>
        {title}
      </Text>
      <Text style={[styles.body, { color: c['fg-2'] }]}>{body}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    padding: space.xl,
  },
  title: { fontSize: fontSize.heading, fontWeight: '600', textAlign: 'center' },
  body: { maxWidth: 360, fontSize: fontSize.input, lineHeight: 22, textAlign: 'center' },
});
