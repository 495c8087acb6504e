/** The fourth tab: accounts with their balances, archived accounts and categories. */
import { useMemo, useState } from 'react';
import { useT } from '#/i18n/t';
import type { LedgerAccount, LedgerCategory } from '#/spaces/core/types';
import { CATEGORY_KINDS } from '#/spaces/core/values/kinds';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { balanceGroups } from '#/spaces/ledger/overview/summaries';
import { listAccounts, listCategories } from '#/spaces/ledger/records';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Row } from '#/ui/layout/stacks';
import { AccountRow } from './AccountRow';
import { AccountSheet } from './AccountSheet';
import { CategorySheet } from './CategorySheet';

/**
 * Shows two independent lists, each of which reads the ledger from the context and keeps its own
 * sheet. In both, the add button opens the sheet with an empty object and a pressed row opens it
 * with its item, so one sheet serves for creating and editing. Someone who can't write sees the
 * same rows, but without add buttons and without a press action.
 */
export function Accounts() {
  const t = useT();
  const { canWrite } = useLedger();
  return (
    <>
      {!canWrite && <Muted>{t('mob.space.readOnlyShort')}</Muted>}
      <AccountList />
      <CategoryList />
    </>
  );
}

function AccountList() {
  const t = useT();
  const { state, canWrite } = useLedger();
  // Undefined means closed, an empty object means a new account, and an object with `account`
  // means editing that one.
  const [sheet, setSheet] = useState<{ account?: LedgerAccount }>();
  // Remembered per state, so that opening or closing the sheet doesn't group the balances again.
  const groups = useMemo(() => balanceGroups(state), [state]);
  const archived = listAccounts(state).filter((account) => account.archived);
  // Call it with the account alone when no balance should show, as for archived accounts. Handing
  // `row` straight to `map` would pass the index as the balance.
  const row = (account: LedgerAccount, balance?: number) => (
    <AccountRow
      key={account.id}
      account={account}
      balance={balance}
      onPress={canWrite ? () => setSheet({ account }) : undefined}
    />
  );
  return (
    <>
      <AddHeading
        title={t('mob.ledger.accounts')}
        addLabel={t('mob.ledger.addAccount')}
        onAdd={() => setSheet({})}
      />
      {state.accounts.size === 0 && (
        <Muted>{t(canWrite ? 'mob.ledger.noAccounts' : 'mob.ledger.noAccountsViewer')}</Muted>
      )}
      {groups.map(({ currency, accounts }) => (
        <RowGroup key={currency}>
          {accounts.map(({ account, balance }) => row(account, balance))}
        </RowGroup>
      ))}
      {archived.length > 0 && (
        <RowGroup title={t('mob.ledger.archivedAccounts')}>
          {archived.map((account) => row(account))}
        </RowGroup>
      )}
      {sheet && <AccountSheet {...sheet} onClose={() => setSheet(undefined)} />}
    </>
  );
}

/**
 * An account list splits by currency, but categories form a single group in which the subtitle
 * tells the kind.
 */
function CategoryList() {
  const t = useT();
  const { state, canWrite } = useLedger();
  // Has the same three states as the sheet of the accounts: closed, new, or editing the given
  // category.
  const [sheet, setSheet] = useState<{ category?: LedgerCategory }>();
  const byName = listCategories(state);
  // Walks the kinds in their fixed order and picks the matching categories, so each kind stays
  // together and keeps the order of `listCategories` within it. A category whose kind is missing
  // from `CATEGORY_KINDS` would not be listed.
  const categories = CATEGORY_KINDS.flatMap((kind) => byName.filter((one) => one.kind === kind));
  return (
    <>
      <AddHeading
        title={t('mob.ledger.categories')}
        addLabel={t('mob.ledger.addCategory')}
        onAdd={() => setSheet({})}
      />
      {categories.length === 0 ? (
        <Muted>{t('mob.ledger.noCategories')}</Muted>
      ) : (
        <RowGroup>
          {categories.map((category) => {
            // Every category kind needs a text under this key prefix. The result serves both the
            // subtitle and the spoken label.
            const kind = t(`mob.ledger.ckind.${category.kind}`);
            return (
              <ListRow
                key={category.id}
                icon="tag"
                title={category.name}
                subtitle={kind}
                label={`${category.name}, ${kind}`}
                numberOfLines={1}
                onPress={canWrite ? () => setSheet({ category }) : undefined}
              />
            );
          })}
        </RowGroup>
      )}
      {sheet && <CategorySheet {...sheet} onClose={() => setSheet(undefined)} />}
    </>
  );
}

/** With large text the button moves below the title. */
function AddHeading({
  title,
  addLabel,
  onAdd,
}: {
  title: string;
  addLabel: string;
  onAdd(): void;
}) {
  // Checked here for both lists, so `onAdd` can't be reached without the right to write.
  const { canWrite } = useLedger();
  return (
    <Row wrap style={{ justifyContent: 'space-between' }}>
      <AppText heading={2} size="lead" weight="600">
        {title}
      </AppText>
      {canWrite && <TextButton icon="plus" label={addLabel} onPress={onAdd} />}
    </Row>
  );
}
