/**
 * Amounts in columns. An amount is never cut off: when it doesn't fit beside its label, it moves
 * to a line of its own and keeps to the right edge.
 */
import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useFigureFit } from '#/spaces/kit/figureFit';
import { AppText, type AppTextProps } from '#/ui/controls/AppText';
import { type ColorToken, fontSize, space } from '#/ui/theme/tokens';

/** The room that a label keeps at the normal text size. */
const LABEL_WIDTH = 96;
/** The most that stands beside an amount: the gutters, a transaction's icon and its clock. */
const FIGURE_INSET = 104;

export const signTone = (amount: number): ColorToken =>
  amount > 0 ? 'success' : amount < 0 ? 'danger' : 'fg';

export const balanceTone = (amount: number): ColorToken => (amount < 0 ? 'danger' : 'fg');

interface FigureProps extends Omit<AppTextProps, 'cap'> {
  size?: keyof typeof fontSize;
  children: string;
}

export function Figure({ size = 'input', style, ...text }: FigureProps) {
  const fit = useFigureFit(text.children, fontSize[size], FIGURE_INSET);
  return <AppText weight="600" {...fit} {...text} style={[styles.figure, style]} />;
}

interface FigureRowProps {
  figure: ReactNode;
  /** For a label that needs more room than a word, such as a name with an icon. */
  labelWidth?: number;
  children: ReactNode;
}

export function FigureRow({ figure, labelWidth = LABEL_WIDTH, children }: FigureRowProps) {
  const { fontScale } = useWindowDimensions();
  return (
    <View style={styles.row}>
      <View style={[styles.label, { flexBasis: labelWidth * fontScale }]}>{children}</View>
      <View style={styles.end}>{figure}</View>
    </View>
  );
}

/** Screen readers read its content as one element. */
export const Spoken = ({ label, children }: { label: string; children: ReactNode }) => (
  <View accessible role="group" aria-label={label}>
    {children}
  </View>
);

interface LineProps {
  label: string;
  value: string;
  tone: ColorToken;
  bold?: boolean;
}

export function Line({ label, value, tone, bold }: LineProps) {
  const figure = (
    <Figure tone={tone} size={bold ? 'title' : 'input'} weight={bold ? '700' : '600'}>
      {value}
    </Figure>
  );
  return (
    <Spoken label={`${label}: ${value}`}>
      <FigureRow figure={figure}>
        <AppText size="input" tone="fg-2" weight={bold ? '600' : '400'}>
          {label}
        </AppText>
      </FigureRow>
    </Spoken>
  );
}

const styles = StyleSheet.create({
  figure: { flexShrink: 1, fontVariant: ['tabular-nums'], textAlign: 'right' },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.md },
  label: { flexGrow: 1, maxWidth: '100%' },
  end: {
    maxWidth: '100%',
    marginLeft: 'auto',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
  },
});
