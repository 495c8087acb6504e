/** What the user has chosen in an open preview, and which choices reset which others. */
import { type PreviewView, previewViews } from '#/model/files/previewViews';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import type { TableSort } from '#/model/tables/tableView';
import type { LogLevel } from './records/logLevels';

export interface PreviewState {
  view: PreviewView;
  /** The index of the workbook's sheet. */
  sheet: number;
  /** The index of the JSON document's list of records. */
  list: number;
  sort?: TableSort;
  level?: LogLevel;
  wrap: boolean;
  zoom: 1 | 2;
  isSearching: boolean;
  query: string;
  /** The index of the current match. */
  match: number;
  isMenuOpen: boolean;
  /** A record or drawing that is open above this preview. */
  nested?: PreviewSource;
}

export type Choose = (part: Partial<PreviewState>) => void;
export type DrawingKind = 'image' | 'formula' | 'diagram';

export const isDrawingView = (view: PreviewView): view is DrawingKind =>
  view === 'image' || view === 'formula' || view === 'diagram';

export const isLineView = (view: PreviewView) =>
  view === 'raw' || view === 'pretty' || view === 'compact';

export const firstState = ({ name, rows }: PreviewSource): PreviewState => ({
  view: rows ? 'table' : previewViews(name)[0]!,
  sheet: 0,
  list: 0,
  wrap: true,
  zoom: 1,
  isSearching: false,
  query: '',
  match: 0,
  isMenuOpen: false,
});

export function withChoice(state: PreviewState, part: Partial<PreviewState>): PreviewState {
  const next = { ...state, ...part };
  const changed = (...keys: (keyof PreviewState)[]) => keys.some((key) => next[key] !== state[key]);
  // A formatted text is searched in its plain form.
  if (part.isSearching && next.view === 'formatted') next.view = 'raw';
  if (next.view === 'formatted' || isDrawingView(next.view)) next.isSearching = false;
  if (changed('sheet', 'list')) next.sort = undefined;
  if (changed('sheet', 'list') || !next.isSearching) next.query = '';
  if (changed('query', 'view', 'level')) next.match = 0;
  return next;
}
