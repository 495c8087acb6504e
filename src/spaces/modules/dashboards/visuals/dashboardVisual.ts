/** Turns the entries of a block into shapes and values. Undefined for kinds that aren't drawn. */
import { floorVisual } from './floorPlan';
import { gridVisual } from './grids';
import { sectorVisual } from './sectors';
import type { DashboardVisual, VisualInput } from './types';
import { mapVisual } from './worldMap';

export function dashboardVisual(input: VisualInput): DashboardVisual | undefined {
  switch (input.block.kind) {
    case 'donut':
    case 'pie':
      return sectorVisual(input);
    case 'stacked':
    case 'heatmap':
      return gridVisual(input);
    case 'map':
      return mapVisual(input);
    case 'floor':
      return floorVisual(input);
    default:
      return undefined;
  }
}
