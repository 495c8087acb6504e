/** What the screen of one module remembers. It outlives reloads and ends with the screen. */
import { ApiError } from '#/base/errors';
import { newMessageId, type UserId } from '#/base/ids';
import { createStore, patch, type Store } from '#/base/store';
import type { SpaceMember } from '#/net/records';
import type { DashboardLayout, ModuleAnswers, SpaceModule, SpaceModulesApi } from '#/net/types';
import { editableLayout } from '#/spaces/modules/dashboards/editor/layoutEdits';
import { emptyDashboardFilters } from '#/spaces/modules/dashboards/filters';
import type { DashboardFilters } from '#/spaces/modules/dashboards/types';
import type { SpaceModulesModel } from '#/spaces/modules/useSpaceModules';

export const moduleEntryPageSize = 25;
/** The dashboard follows the entries, and an entry can be as high as the screen. */
const FIRST_ENTRIES = 3;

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
  /** The dashboard's layout while the owner edits it. */
  editedLayout?: DashboardLayout;
  /** A new key, while it is on show. This is the only place that holds it. */
  webhookKey?: string;
  syncKey?: string;
}

const newEntryDraft = (): EntryDraft => ({ id: newMessageId(), body: '', answers: {} });

export const createDetailsState = () =>
  createStore<DetailsState>({
    draft: newEntryDraft(),
    filters: emptyDashboardFilters,
    shownCount: FIRST_ENTRIES,
    outlet: '',
    isMappingOpen: false,
  });

/**
 * The screen asks this, and not the editors: they are gone when the module was paused, the user's
 * role has changed or the module can't be read, while their input is still here.
 */
export function hasUnsavedInput(
  { draft: { body, answers }, editedLayout }: DetailsState,
  module: SpaceModule | undefined,
): boolean {
  if ([body, ...Object.values(answers)].some((text) => text.trim())) return true;
  const savedLayout = module && JSON.stringify(editableLayout(module));
  return !!editedLayout && JSON.stringify(editedLayout) !== savedLayout;
}

/** Sends the draft, and starts a new one when the server has accepted it. */
export async function submitDraft(
  state: Store<DetailsState>,
  send: (draft: EntryDraft) => Promise<unknown>,
): Promise<void> {
  const { draft: sent } = state.get();
  const keepAsNewEntry = () =>
    patch(state, { draft: { ...state.get().draft, id: newMessageId() } });
  try {
    await send(sent);
  } catch (error) {
    // An earlier attempt was stored, but its answer was lost and the text has been edited since.
    // Under the same id every further attempt would be refused too.
    if (error instanceof ApiError && error.code === 'module_conflict') keepAsNewEntry();
    throw error;
  }
  // What was typed while the entry was on its way has not been sent.
  if (state.get().draft !== sent) keepAsNewEntry();
  else patch(state, { draft: newEntryDraft() });
}

/** Closes the layout editor once its layout is stored, unless it has been edited since. */
export async function saveLayout(
  state: Store<DetailsState>,
  layout: DashboardLayout,
  save: () => Promise<boolean>,
): Promise<void> {
  const isSaved = await save();
  if (isSaved && state.get().editedLayout === layout) patch(state, { editedLayout: undefined });
}

/** What every section of the screen gets. */
export interface SectionProps extends Pick<SpaceModulesModel, 'busy' | 'change'> {
  module: SpaceModule;
  api: SpaceModulesApi;
  /** Empty until they are known; a space always has its owner. */
  members: readonly SpaceMember[];
  meId: UserId;
  state: Store<DetailsState>;
}
