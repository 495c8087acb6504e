/** Light, dark, or as the device has it. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { setThemePref, type ThemePref, useThemePref } from '#/ui/prefs/themePref';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
import { Section } from './Section';

/**
 * Three theme choices are shown as a row of tiles that act as a radio group. Two sources are read:
 * the preference marks the chosen tile, and the theme in effect gives the note below. A press only
 * calls `setThemePref`; the component keeps no state, so the marked tile follows what
 * `useThemePref` returns.
 */
const CHOICES: readonly { id: ThemePref; label: string; icon: IconName }[] = [
  { id: 'system', label: 'mob.settings.themeSystem', icon: 'monitor' },
  { id: 'light', label: 'mob.settings.themeLight', icon: 'sun' },
  { id: 'dark', label: 'mob.settings.themeDark', icon: 'moon' },
];

/**
 * The labels in `CHOICES` are text keys. They are translated during the render, not when the
 * module loads, so they can follow a change of language.
 */
export function ThemeSection() {
  const t = useT();
  const { name, c } = useTheme();
  const chosen = useThemePref();
  // Taken from the theme in effect, not from the choice. With `system` chosen and a dark theme in
  // effect, the system tile is marked and the note says that dark is used.
  const inUse = name === 'dark' ? 'mob.settings.usingDark' : 'mob.settings.usingLight';
  return (
    <Section title={t('mob.settings.theme')} note={t(inUse)}>
      <View role="radiogroup" aria-label={t('mob.settings.theme')} style={styles.tiles}>
        {CHOICES.map(({ id, label, icon }) => {
          // Both the look and `aria-checked` derive from this one value, so what is seen and what
          // a screen reader says can't differ.
          const isOn = id === chosen;
          const look = {
            borderColor: c[isOn ? 'accent' : 'line-strong'],
            backgroundColor: c[isOn ? 'accent-soft' : 'surface'],
          };
          return (
            <Tap
              key={id}
              role="radio"
              aria-checked={isOn}
              aria-label={t(label)}
              onPress={() => setThemePref(id)}
              style={[styles.tile, look]}
            >
              <Icon name={icon} color={c[isOn ? 'accent' : 'fg-2']} />
              <AppText size="ui" weight="600" tone={isOn ? 'accent' : 'fg-2'}>
                {t(label)}
              </AppText>
            </Tap>
          );
        })}
      </View>
    </Section>
  );
}

/**
 * `flex: 1` gives the tiles equal widths. The height is a minimum, so a tile can grow when its
 * label wraps or the text is large.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', gap: 10, padding: 12 },
  tile: {
    flex: 1,
    minHeight: 76,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderWidth: 1,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
});
