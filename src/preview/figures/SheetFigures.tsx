/** The pictures and charts of a sheet, each with the cell that it is anchored at. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { SheetFigure } from '#/preview/readers/sheet/workbook';
import { AppText } from '#/ui/controls/AppText';
import { space } from '#/ui/theme/tokens';
import { Figure } from './Figure';

export function SheetFigures({ figures, room }: { figures: SheetFigure[]; room: number }) {
  const t = useT();
  return (
    <View style={styles.section}>
      <AppText heading={2} size="small" weight="700" tone="fg-2">
        {t('shared.preview.figures')}
      </AppText>
      {figures.map((figure, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: several figures can share a cell
        <View key={index}>
          <Figure figure={figure} room={room} />
          <AppText size="meta" tone="fg-3">
            {t('shared.preview.atCell', { cell: figure.at })}
          </AppText>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ section: { gap: space.sm, marginTop: space.lg } });
