/** The background of conversations. Each swatch shows its light and its dark colour. */
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { useT } from '#/i18n/t';
import { WALLPAPERS, wallpaperColor, wallpaperKey } from '#/model/chats/chatLooks';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { RowGroup } from '#/ui/layout/RowGroup';
import { setWallpaperPref, useWallpaperPref } from '#/ui/prefs/wallpaperPref';
import { useTheme } from '#/ui/theme/theme';
import { colors, radius, space } from '#/ui/theme/tokens';

/**
 * Draws the wallpapers as a radio group of tiles, four to a row, and stores the pressed one as the
 * preference. The chosen tile is marked by a thicker accent edge, a check mark and an accent
 * label. The swatches show both colours whatever theme is in use, while edges and marks take
 * theirs from the current theme.
 */
const SWATCH = 54;
const MARK = 22;

export function WallpaperSection() {
  const t = useT();
  const chosen = useWallpaperPref();
  const title = t('shared.wallpaper.title');
  return (
    <RowGroup title={title} note={t('shared.wallpaper.note')}>
      <View role="radiogroup" aria-label={title} style={styles.tiles}>
        {WALLPAPERS.map(({ id }) => (
          <Tap
            key={id}
            role="radio"
            aria-label={t(wallpaperKey(id))}
            aria-checked={id === chosen}
            onPress={() => setWallpaperPref(id)}
            style={styles.tile}
          >
            <WallpaperSwatch id={id} on={id === chosen} />
            <AppText
              size="meta"
              cap="chrome"
              numberOfLines={1}
              {...(id === chosen ? { tone: 'accent', weight: '600' } : { tone: 'fg-2' })}
            >
              {t(wallpaperKey(id))}
            </AppText>
          </Tap>
        ))}
      </View>
    </RowGroup>
  );
}

/**
 * The path joins the top right, bottom right and bottom left corners of a 1 by 1 box, so the dark
 * colour covers the lower right half and the light background stays visible in the upper left. The
 * check mark is a sibling of the swatch, not a child, because the swatch clips its content and the
 * mark reaches past its corner.
 */
function WallpaperSwatch({ id, on }: { id: string; on: boolean }) {
  const { c } = useTheme();
  // The fallback is looked up by scheme, as the current theme's palette would give both halves the
  // same colour.
  const fill = (scheme: 'light' | 'dark') =>
    wallpaperColor(id, scheme) ?? colors[scheme]['chat-bg'];
  // The border lies within the fixed size of 54, so a chosen swatch shrinks inside from 52 to 48
  // and its neighbours don't move.
  const edge = { borderWidth: on ? 3 : 1, borderColor: c[on ? 'accent' : 'line-strong'] };
  return (
    <View>
      <View style={[styles.swatch, edge, { backgroundColor: fill('light') }]}>
        <Svg width="100%" height="100%" viewBox="0 0 1 1" aria-hidden>
          <Path d="M1 0V1H0Z" fill={fill('dark')} />
        </Svg>
      </View>
      {on && (
        <View style={[styles.mark, { backgroundColor: c.accent, borderColor: c.surface }]}>
          <Icon name="check" size={12} stroke={3} color={c['accent-fg']} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', padding: space.sm },
  tile: {
    width: '25%',
    alignItems: 'center',
    gap: space.xs,
    paddingVertical: space.sm,
    borderRadius: radius.md,
  },
  swatch: { width: SWATCH, height: SWATCH, borderRadius: radius.lg, overflow: 'hidden' },
  mark: {
    position: 'absolute',
    top: -space.xs,
    right: -space.xs,
    width: MARK,
    height: MARK,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderRadius: radius.pill,
  },
});
