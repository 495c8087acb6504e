/** Picks the newest usable entry of each name, for maps and floor plans. */
import type { ModuleEntry } from '#/net/types';
import { dashboardValue } from '#/spaces/modules/dashboards/figures/metrics';
import { MAX_PLACES, type VisualInput } from './types';

/** `read` gives undefined for an entry that can't be placed. Blank entries aren't counted as skipped. */
export function namedPlaces<Place>(
  { entries, block }: Pick<VisualInput, 'entries' | 'block'>,
  nameField: string,
  read: (entry: ModuleEntry, name: string) => Place | undefined,
): { places: Place[]; skipped: number } {
  const places = new Map<string, Place>();
  let skipped = 0;
  for (const entry of entries) {
    if (places.size === MAX_PLACES) break;
    const name = dashboardValue(entry, nameField);
    if (name && places.has(name)) continue;
    const place = name && read(entry, name);
    if (name && place) places.set(name, place);
    else if (block.columns?.some((id) => dashboardValue(entry, id)?.trim())) skipped += 1;
  }
  return { places: [...places.values()], skipped };
}
