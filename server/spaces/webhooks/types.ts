/** What the server keeps about an inbound webhook, of a module or of a cash book. */

export type Reason =
  | 'stored'
  | 'same_event'
  | 'event_conflict'
  | 'invalid_event_id'
  | 'invalid_fields'
  | 'invalid_payload'
  | 'payload_too_large'
  | 'module_full'
  | 'module_paused'
  | 'space_full'
  | 'invalid_account'
  | 'currency_mismatch';

export interface Webhook {
  keyHash?: string;
  receivedAt?: number;
  /** Newest first. */
  history: { id: string; at: number; reason: Reason }[];
  /** The values of each stored event as JSON, by event id, to tell a retry from a conflict. */
  events: Map<string, string>;
}

export interface LedgerConfig {
  accountId: string;
  direction: 'in' | 'out' | 'transfer' | 'mapped';
  toAccountId: string;
  paths: Record<string, string>;
  /** Account ids by the code that a sender uses. */
  aliases: Record<string, string>;
}

export interface LedgerWebhook extends Webhook {
  config?: LedgerConfig;
}
