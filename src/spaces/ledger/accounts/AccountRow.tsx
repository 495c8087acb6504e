/** An account with its balance, which an archived account doesn't show. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { LedgerAccount } from '#/spaces/core/types';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { balanceTone, Figure, FigureRow, Spoken } from '#/spaces/ledger/money/figures';
import { moneyText } from '#/spaces/ledger/money/moneyText';
import { KIND_ICONS, kindText } from '#/spaces/ledger/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Muted } from '#/ui/controls/texts';
import { Row } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * Builds the same name and figure once and wraps them in one of three ways: a compact line, a
 * padded row, or a padded row that can be pressed. The wrapper carries one spoken label for the
 * whole row, so the label has to repeat what the row shows.
 */
const NAME_WIDTH = 128;

interface AccountRowProps {
  account: LedgerAccount;
  /**
   * In minor units of the account's currency: 116,981 in USD is shown as 1,169.81. Left out, the
   * row has no figure.
   */
  balance?: number;
  /** One line without padding, for the overview. */
  compact?: boolean;
  /**
   * Has no effect on a compact row, which returns before it is looked at.
   */
  onPress?(): void;
}

export function AccountRow({ account, balance, compact, onPress }: AccountRowProps) {
  const t = useT();
  const { c } = useTheme();
  const { lang } = useLedger();
  const { name, currency, archived } = account;
  // Compares with undefined, so that a balance of 0 still gets its figure.
  const amount = balance === undefined ? undefined : moneyText(balance, currency, lang);
  const facts = [kindText(account), currency, ...(archived ? [t('mob.ledger.archived')] : [])];
  const content = (
    <FigureRow
      labelWidth={NAME_WIDTH}
      figure={amount && <Figure tone={balanceTone(balance ?? 0)}>{amount}</Figure>}
    >
      <Row gap="md">
        <Icon name={KIND_ICONS[account.kind]} color={c[archived ? 'fg-3' : 'accent']} />
        <View style={styles.texts}>
          <AppText size="input" weight={compact ? '400' : '600'} numberOfLines={1}>
            {name}
          </AppText>
          {!compact && <Muted cap="ui">{facts.join(' · ')}</Muted>}
        </View>
      </Row>
    </FigureRow>
  );
  if (compact) return <Spoken label={`${name}, ${kindText(account)}: ${amount}`}>{content}</Spoken>;
  // `filter` drops a missing amount, so an archived account is read as name, kind, currency and
  // the archived mark, with no comma left at the end.
  const label = [name, ...facts, amount].filter(Boolean).join(', ');
  const padded = <View style={styles.padded}>{content}</View>;
  // Without a handler the row must not be announced as a button.
  if (!onPress) return <Spoken label={label}>{padded}</Spoken>;
  return (
    <Tap role="button" aria-label={label} onPress={onPress}>
      {padded}
    </Tap>
  );
}

const styles = StyleSheet.create({
  texts: { flex: 1 },
  padded: { paddingHorizontal: GUTTER, paddingVertical: space.md },
});
