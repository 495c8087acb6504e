/** The net of each day or month: gains above the baseline, losses below it. */
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { YmdRange } from '#/spaces/core/values/dates';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { signTone } from '#/spaces/ledger/money/figures';
import { moneyText } from '#/spaces/ledger/money/moneyText';
import { Muted } from '#/ui/controls/texts';
import { dayText } from '#/ui/fields/calendar';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { netBars } from './summaries';

/**
 * Distance from the top of the chart to the baseline. The container is twice as high, 88, which
 * leaves the same room for gains and losses.
 */
const HALF_HEIGHT = 44;
/**
 * Keeps a small net visible: at a scale of 10,000, a net of 50 rounds to a height of 0 and is
 * raised to 2.
 */
const MIN_BAR_HEIGHT = 2;

export function NetChart({ range, currency }: { range: YmdRange; currency: string }) {
  const t = useT();
  const { c } = useTheme();
  const { state, lang } = useLedger();
  const bars = useMemo(() => netBars(state, range, currency), [state, range, currency]);
  // The largest net in either direction fills its half, so gains and losses can be compared by
  // height. The 1 keeps the divisor above zero when each net is 0.
  const scale = Math.max(1, ...bars.map(({ net }) => Math.abs(net)));
  // Used only in the spoken label, because the whole chart is exposed as a single image.
  const total = moneyText(
    bars.reduce((sum, { net }) => sum + net, 0),
    currency,
    lang,
  );
  // A gain ends at the baseline and a loss starts there. At a scale of 200, a net of 50 is 11 high
  // with a top margin of 33, and a net of -50 is 11 high with a margin of 44. A net of 0 has no
  // height but keeps its flex slot, so the other bars stay in place.
  const shapeOf = (net: number) => {
    const scaled = Math.round((Math.abs(net) / scale) * HALF_HEIGHT);
    const height = net === 0 ? 0 : Math.max(MIN_BAR_HEIGHT, scaled);
    const marginTop = net > 0 ? HALF_HEIGHT - height : HALF_HEIGHT;
    return { flex: 1, height, marginTop, backgroundColor: c[signTone(net)] };
  };
  return (
    <View accessible role="img" aria-label={t('mob.ledger.chartLabel', { currency, total })}>
      <View style={[styles.bars, { gap: bars.length > 20 ? 1 : 3 }]}>
        {bars.map(({ key, net }) => (
          <View key={key} style={shapeOf(net)} />
        ))}
        <View style={[styles.baseline, { backgroundColor: c['line-strong'] }]} />
      </View>
      <View style={styles.dates}>
        <Muted cap="ui">{dayText(range.from, lang, { year: false })}</Muted>
        <Muted cap="ui">{dayText(range.to, lang, { year: false })}</Muted>
      </View>
    </View>
  );
}

/**
 * The baseline is positioned absolutely, so it takes no slot among the bars, and as the last child
 * it is drawn over them.
 */
const styles = StyleSheet.create({
  bars: { height: 2 * HALF_HEIGHT, flexDirection: 'row' },
  baseline: { position: 'absolute', top: HALF_HEIGHT, left: 0, right: 0, height: 1 },
  dates: { flexDirection: 'row', justifyContent: 'space-between', marginTop: space.xs },
});
