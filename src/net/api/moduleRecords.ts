/**
 * Records of the modules of a space and of the cash-book webhook, as the server keeps them.
 * An absent optional member reads as empty; members unknown to this app travel back unchanged.
 */
import type { ChatId, UserId } from '#/base/ids';

// --- Fields and entries ----------------------------------------------------------------------

export interface ModuleField {
  id: string;
  label: string;
  kind: 'text' | 'number' | 'date' | 'choice';
  required: boolean;
  /** Only for choice fields. */
  options?: string[];
}

/** Field id to answer text; only fields that have an answer. */
export type ModuleAnswers = Record<string, string>;

export interface ModuleEntry {
  id: string;
  authorId: UserId;
  createdAt: string;
  status: 'submitted' | 'pending' | 'approved' | 'rejected';
  /** Only in modules with fields; entries of other modules have a `body`. */
  answers?: ModuleAnswers;
  body?: string;
}

// --- Dashboards ------------------------------------------------------------------------------

export interface DashboardBlock {
  id: string;
  title: string;
  kind:
    | 'metric'
    | 'table'
    | 'bar'
    | 'line'
    | 'donut'
    | 'pie'
    | 'stacked'
    | 'heatmap'
    | 'map'
    | 'floor';
  field?: string;
  aggregate?: 'sum';
  columns?: string[];
  weightField?: string;
}

export interface DashboardCalculation {
  id: string;
  label: string;
  left: string;
  /** Everything but "add" subtracts. */
  operation: 'subtract' | 'add';
  right: string;
}

/** A room placed on a floor plan, in percent of the plan. */
export interface DashboardRoom {
  blockId: string;
  name: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface DashboardLayout {
  calculations?: DashboardCalculation[];
  /** The date field that dates each entry; without one its `createdAt` does. */
  dateField?: string;
  dateGroup?: 'day' | 'week' | 'month';
  blocks?: { id: string; title?: string; hidden?: boolean }[];
  rooms?: DashboardRoom[];
  custom?: DashboardBlock[];
}

// --- Modules ---------------------------------------------------------------------------------

export type ModuleKind = 'form' | 'approval' | 'business_report';
export type ModuleState = 'active' | 'paused' | 'detached';
export type ModuleRole = 'none' | 'viewer' | 'submitter' | 'reviewer';

export interface WebhookDelivery {
  id: string;
  status: 'accepted' | 'duplicate' | 'rejected';
  receivedAt: string;
  reason: string;
}

/** JSON Pointers into the sender's own payload. */
export interface WebhookMapping {
  eventId: string;
  /** By field id; a field without a path has no entry. */
  fields: Record<string, string>;
}

export interface ModuleWebhookState {
  connected: boolean;
  lastReceivedAt?: string;
  mapping?: WebhookMapping;
  history?: WebhookDelivery[];
  /** 0: the operator keeps no history. */
  historyHours?: number;
  historyLimit?: number;
}

export interface ShiftSummary {
  shiftId: string;
  closedAt: string;
  /** Hundredths of the currency unit, as is `refundsMinor`. */
  grossMinor: number;
  refundsMinor: number;
  currency: string;
  transactions: number;
}

export interface BusinessReport {
  status: 'awaiting' | 'current' | 'disconnected' | 'paused' | 'stale';
  lastSyncedAt?: string;
  outletId?: string;
  connected: boolean;
  shifts?: ShiftSummary[];
}

export interface SpaceModule {
  id: string;
  kind: ModuleKind;
  title: string;
  prompt: string;
  packageVersion?: string;
  /** False when the operator switched the module off. */
  available: boolean;
  state: ModuleState;
  /** The current user's role. */
  role: 'owner' | ModuleRole;
  /** Reviewers decide on entries. */
  review: boolean;
  webhookActive: boolean;
  /** Without fields an entry is one text. */
  fields?: ModuleField[];
  /** Newest first. */
  entries: ModuleEntry[];
  grants?: { userId: UserId; role: ModuleRole }[];
  groupView?: {
    groupId?: ChatId;
    shortcutVisible?: boolean;
    groups: { id: string; title: string }[];
  };
  webhook?: ModuleWebhookState;
  report?: BusinessReport;
  upgrade?: {
    version: string;
    catalogId: string;
    compatible: boolean;
    addedFields?: ModuleField[];
  };
  dashboard?: DashboardBlock[];
  dashboardLayout?: DashboardLayout;
}

export interface ModuleCatalogEntry {
  kind: ModuleKind;
  catalogId?: string;
  title?: string;
  description?: string;
  prompt?: string;
  defaultFields?: ModuleField[];
  /** The installer may change the fields. */
  formFields?: unknown;
  dashboard?: DashboardBlock[];
  packageId?: string;
  packageVersion?: string;
  version?: string;
}

export interface ModuleList {
  catalog?: ModuleCatalogEntry[];
  installed?: { id: string; kind: ModuleKind; title: string; state: ModuleState }[];
  multipleInstall?: boolean;
}

// --- Cash-book webhook -----------------------------------------------------------------------

export interface LedgerWebhookConfig {
  accountId: string;
  /** "mapped" reads it from the delivery. */
  direction: 'in' | 'out' | 'transfer' | 'mapped';
  toAccountId: string;
  /** JSON Pointers by the name of the value; an empty one is not read. */
  paths: Record<string, string>;
  /** Account codes that a delivery may use, to account ids. */
  aliases: Record<string, string>;
}

export interface LedgerWebhookSetup {
  config?: LedgerWebhookConfig | null;
  accounts: { id: string; name: string; currency: string }[];
  connected: boolean;
  lastReceivedAt?: string;
  history?: WebhookDelivery[];
  historyHours?: number;
  historyLimit?: number;
}
