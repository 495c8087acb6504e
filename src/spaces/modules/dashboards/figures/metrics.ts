/** The values of single entries, and the figure of a metric block. */
import type { DashboardBlock, ModuleEntry } from '#/net/types';
import { getModuleAnswer } from '#/spaces/modules/fields/moduleAnswers';
import { dashboardDecimalText, dashboardDecimalUnits } from './decimals';

export const dashboardValue = (entry: ModuleEntry, fieldId: string | undefined) =>
  getModuleAnswer(entry.answers, fieldId);

export const unitsOf = (entry: ModuleEntry, fieldId: string | undefined) =>
  dashboardDecimalUnits(dashboardValue(entry, fieldId));

/** The number of entries, the exact sum of a field, or its latest answer. Entries are newest first. */
export function dashboardMetric(
  entries: readonly ModuleEntry[],
  { field, aggregate }: Pick<DashboardBlock, 'field' | 'aggregate'>,
): number | string | undefined {
  if (!field) return entries.length;
  if (aggregate !== 'sum') {
    const latest = entries.find((entry) => dashboardValue(entry, field));
    return latest && dashboardValue(latest, field);
  }
  let sum: bigint | undefined;
  for (const entry of entries) {
    const units = unitsOf(entry, field);
    if (units !== undefined) sum = (sum ?? 0n) + units;
  }
  return sum === undefined ? undefined : dashboardDecimalText(sum);
}
