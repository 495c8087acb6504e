/** How the app looks on this device, and its language. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { TEXT_SIZES, textSizeKey, textSizePx, wallpaperColor } from '#/model/chats/chatLooks';
import { OptionList } from '#/ui/choices/OptionList';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { AppText } from '#/ui/controls/AppText';
import { RowGroup } from '#/ui/layout/RowGroup';
import { setSpaceNavPref, useSpaceNavPref } from '#/ui/prefs/spaceNavPref';
import { setTextSizePref, useTextSizePref } from '#/ui/prefs/textSizePref';
import { useWallpaperPref } from '#/ui/prefs/wallpaperPref';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import { LanguageSection } from './LanguageSection';
import { ThemeSection } from './ThemeSection';
import { WallpaperSection } from './WallpaperSection';

/**
 * Stacks the sections for theme, wallpaper, text size and language, followed by the switch for
 * navigation. The sections read their preferences through hooks and write them through setters, so
 * the page passes them no props and keeps no state. The text size section also reads the wallpaper
 * and the theme, because its sample imitates a message in a conversation.
 */
export function AppearancePage() {
  const t = useT();
  return (
    <>
      <ThemeSection />
      <WallpaperSection />
      <TextSizeSection />
      <LanguageSection />
      <RowGroup title={t('mob.settings.navigation')}>
        <SettingSwitchRow
          label={t('shared.space.navigationShow')}
          help={t('shared.space.navigationHelp')}
          value={useSpaceNavPref()}
          onChange={setSpaceNavPref}
        />
      </RowGroup>
    </>
  );
}

/**
 * The preference is an id: textSizeKey turns it into the option's label and textSizePx into the
 * size of the sample, which therefore changes as soon as another option is chosen.
 */
function TextSizeSection() {
  const t = useT();
  const { c, name } = useTheme();
  const size = useTextSizePref();
  // A wallpaper can have a different colour in each theme, hence the theme's name. Where it has
  // none, the theme's own chat background is used, as in the swatches of WallpaperSection.
  const wallpaper = wallpaperColor(useWallpaperPref(), name) ?? c['chat-bg'];
  const title = t('shared.textSize.title');
  return (
    <RowGroup title={title} note={t('shared.textSize.note')}>
      <OptionList
        label={title}
        options={TEXT_SIZES.map(({ id }) => ({ value: id, label: t(textSizeKey(id)) }))}
        value={size}
        onChange={setTextSizePref}
      />
      <View style={[styles.sample, { backgroundColor: wallpaper }]}>
        <View style={[styles.bubble, { backgroundColor: c['bubble-in'] }]}>
          <AppText size={textSizePx(size)} tone="bubble-in-fg" cap="none">
            {t('shared.textSize.sample')}
          </AppText>
        </View>
      </View>
    </RowGroup>
  );
}

/**
 * Aligning to the start keeps the bubble as narrow as its text instead of stretching it.
 */
const styles = StyleSheet.create({
  sample: { alignItems: 'flex-start', padding: GUTTER },
  bubble: { paddingHorizontal: space.md, paddingVertical: space.sm, borderRadius: radius.bubble },
});
