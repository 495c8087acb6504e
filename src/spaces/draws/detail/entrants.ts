/** Adds names to a draw, and pages through the lists in which they were added. */
import { maskName } from '#/spaces/core/draws/entrantNames';
import { addEntrants } from '#/spaces/core/ops/builders';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Entrant, EntrantSource } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';

export const ENTRANT_PAGE = 20;

export const entrantPage = (lists: readonly Entrant[], shown: number) => ({
  rows: lists.slice(0, shown),
  unseen: lists.slice(shown).reduce((count, { names }) => count + names.length, 0),
});

/** A new list is shown at once only if all earlier lists were shown. */
export const shownAfterChange = (shown: number, before: number, after: number) =>
  after > before && before <= shown ? Math.max(shown, after) : shown;

export interface NewNames {
  drawId: string;
  /** How many names the draw holds already. */
  count: number;
  names: readonly string[];
  source: EntrantSource;
  isMasked: boolean;
}

/** After "refused", the operations before the refused one stay sent. */
export function addNames(
  send: Put,
  { drawId, count, names: given, source, isMasked }: NewNames,
): 'added' | 'none' | 'tooMany' | 'refused' {
  const names = (isMasked ? given.map(maskName) : given).filter(Boolean);
  if (names.length === 0) return 'none';
  if (count + names.length > LIMITS.entrantsPerDraw) return 'tooMany';
  for (let start = 0; start < names.length; start += LIMITS.entrantsPerOp) {
    const chunk = names.slice(start, start + LIMITS.entrantsPerOp);
    if (!send(() => addEntrants(drawId, chunk, source))) return 'refused';
  }
  return 'added';
}
