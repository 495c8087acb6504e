/** A finished drawing of a block, in a view box that is 320 wide. */
import type { DashboardBlock, DashboardRoom, ModuleEntry, ModuleField } from '#/net/types';
import type { AnswerPair } from '#/spaces/modules/dashboards/types';

export const visualWidth = 320;
/** The most places on a map, and rooms on a floor plan. */
export const MAX_PLACES = 80;

export type VisualShape = {
  fill: string;
  opacity?: number;
  /** The id of the value that a tap picks. Shapes without one are background. */
  item?: string;
} & (
  | { kind: 'path'; path: string }
  | { kind: 'rect'; x: number; y: number; width: number; height: number }
  | { kind: 'circle'; x: number; y: number; radius: number }
  | { kind: 'label'; x: number; y: number; text: string }
  // The land outline is loaded by the view, only when a map is shown.
  | { kind: 'land'; transform: string }
);

/** One row of the list beside a drawing. */
export interface VisualValue {
  id: string;
  label: string;
  value: string;
  color: string;
  /** Selects the entries behind the value. */
  where: AnswerPair[];
}

export interface DashboardVisual {
  height: number;
  /** In drawing order. */
  shapes: VisualShape[];
  values: VisualValue[];
  /** Entries that have data for the block but can't be drawn. */
  skipped?: number;
  attribution?: string;
  rooms?: DashboardRoom[];
  /** The names behind the numbered rows and the series of a grid. */
  axes?: { rows: string[]; series: readonly string[] };
}

export interface VisualInput {
  entries: readonly ModuleEntry[];
  fields: readonly ModuleField[];
  block: DashboardBlock;
  locale: string;
  /** The owner's placements, for all floor plans of the dashboard. */
  rooms?: readonly DashboardRoom[];
}
