/** A picture or chart of an office file, or a placeholder for one that can't be shown. */
import { Image, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { DocPicture } from '#/preview/readers/word/blocks';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { ChartView } from './ChartView';

const MISSING = {
  chart: 'shared.preview.noChart',
  diagram: 'shared.preview.noDiagram',
  object: 'shared.preview.noObject',
  picture: 'shared.preview.noPicture',
} as const;
const SIDES = { left: 'flex-start', center: 'center', right: 'flex-end' } as const;
const DEFAULT_SIDE = 200;
const MIN_ROOM = 24;
/** A picture without a stated size has that of its header, which may claim millions of rows. */
const MAX_HEIGHT = 4000;

/** `room` is the width that the figure may take. */
export function Figure({ figure, room }: { figure: Omit<DocPicture, 't'>; room: number }) {
  const t = useT();
  const { c } = useTheme();
  const { chart, src, what = 'picture', align = 'left' } = figure;
  if (chart) return <ChartView chart={chart} room={room} />;
  if (!src) {
    return (
      <View style={[styles.missing, { borderColor: c['field-line'] }]}>
        <AppText size="small" tone="fg-3">
          {t(MISSING[what])}
        </AppText>
      </View>
    );
  }
  const ownWidth = figure.width || DEFAULT_SIDE;
  const width = Math.min(ownWidth, Math.max(MIN_ROOM, room));
  const height = Math.min((width * (figure.height || DEFAULT_SIDE)) / ownWidth, MAX_HEIGHT);
  return (
    <Image
      accessible
      aria-label={t('shared.preview.picture')}
      source={{ uri: src }}
      resizeMode="contain"
      resizeMethod="resize"
      style={[styles.picture, { width, height, alignSelf: SIDES[align] }]}
    />
  );
}

const styles = StyleSheet.create({
  picture: { marginVertical: space.xs },
  missing: {
    alignItems: 'center',
    marginVertical: space.xs,
    padding: space.md,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderRadius: radius.sm,
  },
});
