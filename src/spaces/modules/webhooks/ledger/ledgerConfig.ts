/** The settings of a cash book's webhook: their defaults, their rules, and suggested paths. */
import { keyIn } from '#/i18n/t';
import type { LedgerWebhookConfig, LedgerWebhookSetup } from '#/net/types';
import { webhookPayloadPaths } from '#/spaces/modules/webhooks/payloadPaths';

type Accounts = LedgerWebhookSetup['accounts'];

export const ledgerWebhookDirections = ['in', 'out', 'transfer', 'mapped'] as const;

const ledgerWebhookDefaultPaths = {
  eventId: '/eventId',
  amount: '/amountMinor',
  date: '/date',
  description: '/description',
  note: '/note',
  currency: '/currency',
  account: '',
  toAccount: '',
  direction: '',
};

type PathName = keyof typeof ledgerWebhookDefaultPaths;

/** The keys that senders commonly use, tried in this order. */
const ledgerWebhookPathSynonyms: Record<PathName, string[]> = {
  eventId: ['eventid', 'transactionid', 'id'],
  amount: ['amountminor', 'totalminor', 'nominalminor'],
  date: ['date', 'transactiondate', 'tanggal'],
  description: ['description', 'memo', 'keterangan'],
  note: ['note', 'catatan'],
  currency: ['currency', 'matauang'],
  account: ['accountcode', 'accountalias', 'kodeakun'],
  toAccount: ['destinationcode', 'toaccountcode', 'kodeakuntujuan'],
  direction: ['direction', 'mutationtype', 'jenismutasi'],
};

const ledgerWebhookCorePaths: PathName[] = [
  'eventId',
  'amount',
  'date',
  'description',
  'note',
  'currency',
  'account',
];

const LEDGER_REASONS = ['stored', 'invalid_fields', 'invalid_account', 'currency_mismatch'];

export const ledgerWebhookReasonKey = (reason: string) =>
  keyIn(
    LEDGER_REASONS.includes(reason)
      ? 'shared.ledgerWebhook.reason'
      : 'shared.modules.webhookReason',
    reason,
  );

/** Members that this app doesn't know stay, and go back to the server with the next save. */
export function draftOf(stored?: LedgerWebhookConfig | null): LedgerWebhookConfig {
  const paths = Object.entries(stored?.paths ?? {}).filter(([, path]) => typeof path === 'string');
  return {
    ...stored,
    accountId: stored?.accountId ?? '',
    direction: stored?.direction || 'in',
    toAccountId: stored?.toAccountId ?? '',
    paths: { ...ledgerWebhookDefaultPaths, ...Object.fromEntries(paths) },
    aliases: stored?.aliases ?? {},
  };
}

export const mayTransfer = ({ direction }: LedgerWebhookConfig) =>
  direction === 'transfer' || direction === 'mapped';

export const shownPaths = (config: LedgerWebhookConfig): PathName[] => [
  ...(config.direction === 'mapped' ? ['direction' as const] : []),
  ...ledgerWebhookCorePaths,
  ...(mayTransfer(config) ? ['toAccount' as const] : []),
];

export const usesAccountCodes = (config: LedgerWebhookConfig) =>
  !!config.paths.account || (mayTransfer(config) && !!config.paths.toAccount);

/** A transfer between two fixed accounts needs the same currency on both sides. */
export function destinationsOf(config: LedgerWebhookConfig, accounts: Accounts): Accounts {
  const source = accounts.find(({ id }) => id === config.accountId);
  const isFixed = source && config.direction === 'transfer' && !config.paths.account;
  return accounts.filter((one) => one !== source && (!isFixed || one.currency === source.currency));
}

const hasDestination = (config: LedgerWebhookConfig, accounts: Accounts) =>
  destinationsOf(config, accounts).some(({ id }) => id === config.toAccountId);

export function canSaveConfig(config: LedgerWebhookConfig, accounts: Accounts): boolean {
  const { accountId, direction, paths } = config;
  if (!accounts.some(({ id }) => id === accountId)) return false;
  if (direction === 'transfer') return !!paths.toAccount || hasDestination(config, accounts);
  return direction !== 'mapped' || !!paths.direction?.trim();
}

/** Empties what the chosen direction doesn't use. */
export function configToSave(config: LedgerWebhookConfig, accounts: Accounts): LedgerWebhookConfig {
  const paths = { ...config.paths };
  if (!mayTransfer(config)) paths.toAccount = '';
  if (config.direction !== 'mapped') paths.direction = '';
  const keepsDestination = mayTransfer(config) && hasDestination(config, accounts);
  return { ...config, paths, toAccountId: keepsDestination ? config.toAccountId : '' };
}

export const codeOf = ({ aliases }: LedgerWebhookConfig, accountId: string) =>
  Object.entries(aliases).find(([, id]) => id === accountId)?.[0] ?? '';

/**
 * Undefined when another active account has the code. An account that was archived gives its code
 * up, because it has no field here to clear. A blank text leaves the account without a code.
 */
export function aliasesWith(
  { aliases }: LedgerWebhookConfig,
  accounts: Accounts,
  accountId: string,
  text: string,
) {
  const code = text.trim();
  const others = Object.entries(aliases).filter(([, id]) => id !== accountId);
  const holder = others.find(([taken]) => taken === code)?.[1];
  if (accounts.some(({ id }) => id === holder)) return undefined;
  return Object.fromEntries(code ? [...others, [code, accountId]] : others);
}

/** The first synonym that the sample uses decides; if it uses that one twice, nothing is suggested. */
export function suggestLedgerWebhookPaths(sample: string): Record<string, string> | undefined {
  const leaves = (webhookPayloadPaths(sample) ?? []).map(({ key, path }) => ({
    name: key.toLowerCase().replace(/[^a-z0-9]/g, ''),
    path,
  }));
  const found = Object.entries(ledgerWebhookPathSynonyms).flatMap(([pathName, synonyms]) => {
    const used = synonyms.find((synonym) => leaves.some(({ name }) => name === synonym));
    const [match, another] = leaves.filter(({ name }) => name === used);
    return match && !another ? [[pathName, match.path]] : [];
  });
  return found.length > 0 ? Object.fromEntries(found) : undefined;
}
