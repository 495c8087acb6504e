/** A bar or line chart of one number field, with its exact values in a list. */
import { useMemo } from 'react';
import { Circle, G, Line, Polyline, Rect } from 'react-native-svg';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { DashboardBlock } from '#/net/types';
import {
  type ChartPoint,
  chartHeight,
  chartWidth,
  type DashboardChart,
  dashboardChart,
} from '#/spaces/modules/dashboards/figures/chartGeometry';
import { formatDashboardNumber } from '#/spaces/modules/dashboards/figures/decimals';
import type { DashboardData } from '#/spaces/modules/dashboards/shownDashboard';
import { AppText } from '#/ui/controls/AppText';
import { shapePress } from '#/ui/controls/shapePress';
import { Muted } from '#/ui/controls/texts';
import { dayText } from '#/ui/fields/calendar';
import { Card } from '#/ui/layout/Card';
import { useTheme } from '#/ui/theme/theme';
import { Canvas } from './Canvas';
import { EntrySummaries, formatEntryTime } from './entryViews';
import { type Picking, usePicking, ValueList } from './ValueList';

/**
 * One chart object and one choice feed the drawing, the list and the card below them. The id of a
 * point ties the three together, so pressing a column marks its row as well.
 */
export function Chart({ block, data }: { block: DashboardBlock; data: DashboardData }) {
  const { entries, fields, layout } = data;
  // Without a layout both stay undefined, and dashboardChart is called without a date field or a
  // grouping.
  const { dateField, dateGroup } = layout ?? {};
  const t = useT();
  const locale = useLocale();
  // Depends on the single settings instead of the block and the layout, so a renamed block or a
  // moved room doesn't compute the points again. The kind isn't among them because bars and lines
  // use the same geometry.
  const chart = useMemo(
    () => dashboardChart(entries, block.field, dateField, dateGroup),
    [entries, block.field, dateField, dateGroup],
  );
  // Must stay above the early return, since hooks have to run in the same order on each render.
  const picking = usePicking(chart.points);
  if (chart.points.length === 0) return <Muted>{t('shared.modules.dashboardEmpty')}</Muted>;

  // A point with an entry stands for that entry and is labelled with its time. A point without one
  // stands for a period and carries a date and a count. The list and the card both take their
  // texts from here, so they agree.
  const rowOf = (point: ChartPoint) => ({
    id: point.id,
    label:
      'entry' in point
        ? formatEntryTime(point.entry)
        : t('shared.modules.timelinePeriod', { date: dayText(point.date, locale) }),
    value: formatDashboardNumber(point.raw, locale),
  });
  const picked = chart.points.find(({ id }) => id === picking.picked);
  return (
    <>
      <Canvas height={chartHeight}>
        {() => <Marks chart={chart} isLine={block.kind === 'line'} {...picking} />}
      </Canvas>
      <ValueList
        title={t('shared.modules.dashboardValues')}
        values={chart.points.map(rowOf)}
        {...picking}
      />
      {picked && (
        <Card>
          {'entry' in picked ? (
            <EntrySummaries entries={[picked.entry]} fields={fields} />
          ) : (
            <>
              <AppText weight="600">{`${rowOf(picked).label} · ${rowOf(picked).value}`}</AppText>
              <Muted>{t('shared.modules.timelineCount', { count: picked.count })}</Muted>
            </>
          )}
        </Card>
      )}
    </>
  );
}

/**
 * Draws in units of the view box and takes no scale, so dots and strokes shrink with the drawing.
 * Order matters: the rectangle that takes the tap comes last in each group, so that it lies over
 * the dot or bar.
 */
function Marks({
  chart,
  isLine,
  picked,
  toggle,
}: Picking & { chart: DashboardChart; isLine: boolean }) {
  // Bars grow from the baseline in both directions. With a baseline of 100, a point at y 60 gives
  // a bar from 60 with height 40, and one at y 130 gives a bar from 100 with height 30. A point on
  // the baseline itself still gets height 1, so that it can be seen.
  const { baseline, barWidth, slotWidth, points } = chart;
  const { accent } = useTheme().c;
  // Gives the form that Polyline expects, such as "10,40 30,25". A single point makes no visible
  // line, and its circle alone shows it.
  const corners = points.map(({ x, y }) => `${x},${y}`).join(' ');
  return (
    <>
      <Line x1={0} x2={chartWidth} y1={baseline} y2={baseline} stroke={accent} opacity={0.4} />
      {isLine && (
        <Polyline
          points={corners}
          fill="none"
          stroke={accent}
          strokeWidth={2}
          strokeLinejoin="round"
        />
      )}
      {points.map(({ id, x, y }) => (
        <G key={id} fill={accent}>
          {isLine ? (
            <Circle cx={x} cy={y} r={id === picked ? 5 : 3} />
          ) : (
            <Rect
              x={x - barWidth / 2}
              y={Math.min(y, baseline)}
              width={barWidth}
              height={Math.max(1, Math.abs(baseline - y))}
              rx={2}
            />
          )}
          {/* The whole column takes the tap, because a dot or a low bar is too small to hit. */}
          <Rect
            x={x - slotWidth / 2}
            width={slotWidth}
            height={chartHeight}
            rx={4}
            fillOpacity={id === picked ? 0.16 : 0}
            {...shapePress(() => toggle(id))}
          />
        </G>
      ))}
    </>
  );
}
