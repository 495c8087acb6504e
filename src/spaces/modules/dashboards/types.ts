/** The records that the parts of a dashboard share, beside those that the server keeps. */
import type { DashboardBlock, DashboardLayout, ModuleEntry, ModuleField } from '#/net/types';
import type { YmdRange } from '#/spaces/core/values/dates';

export type BlockKind = DashboardBlock['kind'];
export type DashboardBlockSetting = NonNullable<DashboardLayout['blocks']>[number];
export type DateGroup = NonNullable<DashboardLayout['dateGroup']>;

export type DashboardPeriod = 'today' | 'yesterday' | 'custom' | '7d' | '30d' | 'all';

/** Selects the entries that have exactly this answer. */
export type AnswerPair = readonly [fieldId: string, answer: string];

/** Held by the screen that shows a dashboard, and never sent. */
export interface DashboardFilters {
  period: DashboardPeriod;
  /** For the period "custom". It is kept while another period is chosen. */
  range?: YmdRange;
  /** At most one for each field. */
  categories: readonly AnswerPair[];
}

/** What a dashboard shows, and what its CSV holds. */
export interface ShownDashboard {
  /** Those that pass the filters, newest first, with the results of the formulas. */
  entries: readonly ModuleEntry[];
  /** The module's fields, then one for each formula. */
  fields: readonly ModuleField[];
  /** The visible blocks in display order. */
  blocks: readonly DashboardBlock[];
}
