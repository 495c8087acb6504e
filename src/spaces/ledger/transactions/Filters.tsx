/** The search field and the filter chips above the list of transactions. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { noQuery, queryActive, type TxnQuery } from '#/spaces/core/ledger/transactionQueries';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { listAccounts, listCategories } from '#/spaces/ledger/records';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { OptionList } from '#/ui/choices/OptionList';
import { SearchField } from '#/ui/fields/SearchField';
import { Sheet } from '#/ui/overlays/Sheet';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * An undefined direction stands for no filter, and its chip is on while the query has none. The
 * chips use the text key as their React key, since the direction can be undefined.
 */
const DIRECTIONS: [TxnQuery['direction'], TextKey][] = [
  [undefined, 'mob.ledger.all'],
  ['in', 'mob.ledger.income'],
  ['out', 'mob.ledger.expense'],
  ['transfer', 'mob.ledger.transfer'],
];

/**
 * The query belongs to the parent. Each change below hands it a new object and leaves the old one
 * untouched.
 */
export interface QueryProps {
  query: TxnQuery;
  onQuery(query: TxnQuery): void;
}

export function Filters({ query, onQuery }: QueryProps) {
  const t = useT();
  const { state } = useLedger();
  // Merges one change into the rest of the query. The spread also copies undefined values, so
  // passing an undefined accountId removes that filter and keeps the others.
  const change = (values: TxnQuery) => onQuery({ ...query, ...values });
  // Archived accounts are offered too, so their past transactions can still be found. The chip
  // that clears the filters appears only while queryActive holds, and it replaces the whole query
  // instead of merging, so the search text and direction go with it.
  return (
    <>
      <View style={styles.search}>
        <SearchField
          value={query.q ?? ''}
          onChange={(q) => change({ q })}
          placeholder={t('mob.ledger.search')}
        />
      </View>
      <ChipRow scroll role="radiogroup" label={t('mob.ledger.f.direction')}>
        {DIRECTIONS.map(([direction, key]) => (
          <Chip
            key={key}
            role="radio"
            label={t(key)}
            on={direction === query.direction}
            onPress={() => change({ direction })}
          />
        ))}
      </ChipRow>
      <ChipRow scroll>
        <ListFilter
          title={t('mob.ledger.account')}
          allLabel={t('mob.ledger.allAccounts')}
          choices={listAccounts(state).map(({ id, name, currency }) => ({
            id,
            name,
            detail: currency,
          }))}
          value={query.accountId}
          onChange={(accountId) => change({ accountId })}
        />
        <ListFilter
          title={t('mob.ledger.category')}
          allLabel={t('mob.ledger.allCategories')}
          choices={listCategories(state).map(({ id, name, kind }) => ({
            id,
            name,
            detail: t(`mob.ledger.ckind.${kind}`),
          }))}
          value={query.categoryId}
          onChange={(categoryId) => change({ categoryId })}
        />
        <Chip
          role="checkbox"
          label={t('mob.ledger.showVoided')}
          on={!!query.voided}
          onPress={() => change({ voided: !query.voided })}
        />
        {queryActive(query) && (
          <Chip
            icon="close"
            label={t('mob.ledger.clearFilters')}
            onPress={() => onQuery(noQuery)}
          />
        )}
      </ChipRow>
    </>
  );
}

/**
 * The detail, a currency for accounts and a kind for categories, tells entries of the same name
 * apart. An undefined value means that the list is not narrowed.
 */
interface ListFilterProps {
  title: string;
  allLabel: string;
  choices: { id: string; name: string; detail: string }[];
  value: string | undefined;
  onChange(id: string | undefined): void;
}

/**
 * Serves accounts and categories alike. It holds only whether its sheet is open, while the chosen
 * id comes from the query.
 */
function ListFilter({ title, allLabel, choices, value, onChange }: ListFilterProps) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  // Two accounts named Cash, one in IDR and one in USD, are listed with their currencies. The chip
  // itself shows the name alone.
  const options = choices.map(({ id, name, detail }) => ({
    value: id,
    label: `${isolate(name)} · ${detail}`,
  }));
  // A falsy id is passed on as undefined, the form in which the query has no such filter. The
  // sheet closes after each choice, so there is no separate step to confirm.
  const pick = (id: string) => {
    onChange(id || undefined);
    setOpen(false);
  };
  // The option for the whole list is put before the choices, so a filter can be removed from the
  // same sheet that set it.
  return (
    <>
      <Chip
        label={choices.find(({ id }) => id === value)?.name ?? allLabel}
        on={!!value}
        endIcon="chevronDown"
        hint={t('mob.ledger.filterHint')}
        onPress={() => setOpen(true)}
      />
      {isOpen && (
        <Sheet flush title={title} onClose={() => setOpen(false)}>
          <OptionList
            label={title}
            options={[{ value: '', label: allLabel }, ...options]}
            value={value ?? ''}
            onChange={pick}
          />
        </Sheet>
      )}
    </>
  );
}

/**
 * Only the search field takes its gutter from here. The chip rows stand outside this View.
 */
const styles = StyleSheet.create({
  search: { paddingHorizontal: GUTTER, paddingVertical: space.xs },
});
