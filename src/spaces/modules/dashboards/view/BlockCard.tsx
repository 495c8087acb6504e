/** One block of a dashboard in its card. */
import { useMemo } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { useFigureFit } from '#/spaces/kit/figureFit';
import { isSectorKind, sourcesOf } from '#/spaces/modules/dashboards/blocks';
import { formatDashboardNumber } from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardMetric } from '#/spaces/modules/dashboards/figures/metrics';
import { fieldLabel } from '#/spaces/modules/fields/moduleFields';
import { DASH } from '#/spaces/modules/moduleFormats';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { Chart } from './Chart';
import { EntryTable } from './entryViews';
import { type BlockProps, ModuleVisual } from './ModuleVisual';

/**
 * Extends BlockProps so that BlockCard can pass its props on whole to Content, and Content to
 * Metric or ModuleVisual.
 */
export interface BlockCardProps extends BlockProps {
  /** For the leading metric of a group's dashboard. */
  isFeatured?: boolean;
  /**
   * Comes last in the card's style list, so it wins over the featured colours where both set the
   * same property. GroupDashboardView uses it for the width of a tile.
   */
  style?: StyleProp<ViewStyle>;
}

/**
 * The title stands outside Content, so a new title alone leaves the state inside the block as it
 * was. Content's key joins the kind and the sources: a heatmap with sources f1 and f2 has the key
 * "heatmap,f1,f2", and a change to either mounts it anew.
 */
export function BlockCard(props: BlockCardProps) {
  const { block, data, isFeatured, style } = props;
  const { kind, title, weightField } = block;
  const t = useT();
  const { c } = useTheme();
  const featured = isFeatured && { backgroundColor: c.accent, borderColor: c.accent };
  // The featured case is tested first, because its title lies on the accent background whatever
  // the kind.
  const ink = isFeatured ? 'accent-fg' : kind === 'metric' ? 'fg-2' : 'fg';
  return (
    <Card nested style={[styles.card, featured, style]}>
      <Stack gap="xxs">
        <AppText heading={2} size={kind === 'metric' ? 'small' : 'input'} weight="600" tone={ink}>
          {title}
        </AppText>
        {isSectorKind(kind) && (
          <Muted>
            {weightField
              ? t('shared.modules.weightSource', { field: fieldLabel(data.fields, weightField) })
              : t('shared.modules.dashboardComposition')}
          </Muted>
        )}
      </Stack>
      {/* A block with other sources starts afresh, without the value that was picked in it. */}
      <Content key={[kind, ...sourcesOf(block)].join()} {...props} />
    </Card>
  );
}

/**
 * Being a component of its own lets the key in BlockCard reset everything below it: the picked
 * value and whether the list is open.
 */
function Content(props: BlockCardProps) {
  const { block, data } = props;
  const t = useT();
  switch (block.kind) {
    case 'metric':
      return <Metric {...props} />;
    case 'bar':
    case 'line':
      return <Chart block={block} data={data} />;
    case 'table':
      // EntryTable is mounted only with entries. The other kinds deal with empty data in their own
      // components.
      if (data.entries.length === 0) return <Muted>{t('shared.modules.dashboardEmpty')}</Muted>;
      return <EntryTable entries={data.entries} fields={data.fields} columns={sourcesOf(block)} />;
    default:
      // A kind without a case above lands here, so a new kind must either be one that
      // dashboardVisual can build or get its own case.
      return <ModuleVisual {...props} />;
  }
}

/**
 * Counts both sides, each with a gutter and the padding of the card. It must follow the padding in
 * the styles below.
 */
const CARD_INSET = 2 * (GUTTER + space.md);
/** In the modules sheet a card stands inside a section. */
const NESTED_INSET = CARD_INSET + 2 * GUTTER;

/**
 * Only a missing figure becomes the dash. A result of 0 is kept and shown as a number.
 */
function Metric({ block, data: { entries }, isFeatured }: BlockCardProps) {
  const locale = useLocale();
  const figure = useMemo(() => dashboardMetric(entries, block), [entries, block]);
  const text = formatDashboardNumber(figure ?? DASH, locale);
  // A metric that isn't featured gets the nested inset, also when it is a tile in
  // GroupDashboardView.
  const fit = useFigureFit(text, isFeatured ? 36 : 24, isFeatured ? CARD_INSET : NESTED_INSET);
  return (
    <AppText
      selectable
      {...fit}
      weight="700"
      tone={isFeatured ? 'accent-fg' : 'fg'}
      style={styles.figure}
    >
      {text}
    </AppText>
  );
}

const styles = StyleSheet.create({
  card: { padding: space.md, gap: space.sm },
  figure: { fontVariant: ['tabular-nums'] },
});
