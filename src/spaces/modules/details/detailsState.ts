/** What the screen of one module remembers. It outlives reloads and ends with the screen. */
import { newMessageId } from '#/base/ids';
import { createStore, type Store } from '#/base/store';
import type { SpaceMember } from '#/net/records';
import type { ModuleAnswers, SpaceModule, SpaceModulesApi } from '#/net/types';
import { emptyDashboardFilters } from '#/spaces/modules/dashboards/filters';
import type { DashboardFilters } from '#/spaces/modules/dashboards/types';
import type { SpaceModulesModel } from '#/spaces/modules/useSpaceModules';

export const moduleEntryPageSize = 25;

export interface EntryDraft {
  /** Stays until the entry is accepted, so that a retry addresses the same entry. */
  id: string;
  body: string;
  answers: ModuleAnswers;
}

export interface DetailsState {
  draft: EntryDraft;
  filters: DashboardFilters;
  shownCount: number;
  outlet: string;
  isMappingOpen: boolean;
  /** A new key, while it is on show. This is the only place that holds it. */
  webhookKey?: string;
  syncKey?: string;
}

export const newEntryDraft = (): EntryDraft => ({ id: newMessageId(), body: '', answers: {} });

export const createDetailsState = () =>
  createStore<DetailsState>({
    draft: newEntryDraft(),
    filters: emptyDashboardFilters,
    shownCount: moduleEntryPageSize,
    outlet: '',
    isMappingOpen: false,
  });

/** What every section of the screen gets. */
export interface SectionProps extends Pick<SpaceModulesModel, 'busy' | 'change'> {
  module: SpaceModule;
  api: SpaceModulesApi;
  members: readonly SpaceMember[];
  meId: string;
  state: Store<DetailsState>;
}
