/** Chooses the kind of period and steps through periods. It brings its own gutters. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { PeriodKind } from '#/spaces/core/values/dates';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { radius, space, TOUCH } from '#/ui/theme/tokens';
import {
  customPeriod,
  type LedgerPeriod,
  periodLabel,
  periodOf,
  setKind,
  stepPeriod,
} from './period';
import { RangeSheet } from './RangeSheet';

/**
 * Sets the order of the chips, each with the key of its label.
 */
const KINDS: [PeriodKind, TextKey][] = [
  ['day', 'mob.ledger.pDay'],
  ['week', 'mob.ledger.pWeek'],
  ['month', 'mob.ledger.pMonth'],
  ['year', 'mob.ledger.pYear'],
  ['custom', 'mob.ledger.pRange'],
];

/**
 * The bar changes nothing itself: each choice goes to onPeriod as a new period, and the chips and
 * label follow once the parent passes it back.
 */
export interface PeriodProps {
  period: LedgerPeriod;
  onPeriod(period: LedgerPeriod): void;
}

export function PeriodBar({ period, onPeriod }: PeriodProps) {
  const t = useT();
  const { today, lang } = useLedger();
  // The only state held here. It is separate from the kind, so a custom period can be shown with
  // its sheet closed.
  const [isPicking, setPicking] = useState(false);
  const isCustom = period.kind === 'custom';
  // Choosing the custom kind takes effect at once, with the dates of the period shown so far, and
  // then opens the sheet. Closing the sheet without applying keeps the custom kind and those
  // dates. Tapping the chip again reopens it.
  const pickKind = (kind: PeriodKind) => {
    onPeriod(setKind(period, kind, today));
    setPicking(kind === 'custom');
  };
  // Returns a handler, so step(-1) in the markup does not step during the render.
  const step = (steps: number) => () => onPeriod(stepPeriod(period, steps));
  // Built once and placed in either a Tap or a plain View below. As a polite live region, it lets
  // screen readers announce the new period after a step.
  const label = (
    <AppText
      aria-live="polite"
      size="lead"
      weight="600"
      tone={isCustom ? 'accent' : 'fg'}
      style={styles.text}
    >
      {periodLabel(period, lang)}
    </AppText>
  );
  // Only a custom label can be tapped, to open the sheet again. The sheet is mounted while
  // picking, so each opening starts from the dates of the current period.
  return (
    <View>
      <ChipRow scroll role="radiogroup" label={t('mob.ledger.range')}>
        {KINDS.map(([kind, key]) => (
          <Chip
            key={kind}
            role="radio"
            label={t(key)}
            on={kind === period.kind}
            onPress={() => pickKind(kind)}
          />
        ))}
      </ChipRow>
      <View style={styles.steps}>
        <IconButton icon="chevronLeft" label={t('mob.ledger.prevPeriod')} onPress={step(-1)} />
        {isCustom ? (
          <Tap
            role="button"
            accessibilityHint={t('mob.ledger.rangeHint')}
            onPress={() => setPicking(true)}
            style={styles.label}
          >
            {label}
          </Tap>
        ) : (
          <View style={styles.label}>{label}</View>
        )}
        <IconButton icon="chevronRight" label={t('mob.ledger.nextPeriod')} onPress={step(1)} />
      </View>
      {isPicking && (
        <RangeSheet
          range={periodOf(period)}
          onApply={(range) => onPeriod(customPeriod(range))}
          onClose={() => setPicking(false)}
        />
      )}
    </View>
  );
}

/**
 * The label fills the space between the arrows, which keeps them at the edges however long the
 * text is. The tappable and the plain variant share this style, so a change of kind does not move
 * the row.
 */
const styles = StyleSheet.create({
  steps: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: space.xs },
  label: {
    flex: 1,
    minHeight: TOUCH,
    justifyContent: 'center',
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  text: { textAlign: 'center' },
});
