/** Formula columns: one number field plus or minus another, worked out for each entry. */
import type { DashboardCalculation, ModuleEntry, ModuleField } from '#/net/types';
import { findField, isValidLabel } from '#/spaces/modules/fields/moduleFields';
import { dashboardDecimalText } from './decimals';
import { unitsOf } from './metrics';

export const maxDashboardCalculations = 6;

export const validDashboardCalculation = (
  { label, left, right }: DashboardCalculation,
  fields: readonly ModuleField[],
) => isValidLabel(label) && [left, right].every((id) => findField(fields, id)?.kind === 'number');

/** Lets blocks, tables and the CSV treat a formula like a number field. */
export const dashboardCalculationFields = (calculations: readonly DashboardCalculation[]) =>
  calculations.map(
    ({ id, label }): ModuleField => ({ id, label, kind: 'number', required: false }),
  );

function resultOf(entry: ModuleEntry, calculation: DashboardCalculation): [string, string][] {
  const left = unitsOf(entry, calculation.left);
  const right = unitsOf(entry, calculation.right);
  if (left === undefined || right === undefined) return [];
  const result = calculation.operation === 'add' ? left + right : left - right;
  return [[calculation.id, dashboardDecimalText(result)]];
}

/** Adds each result to the answers. A formula never reads the result of another one. */
export function calculateDashboardEntries(
  entries: readonly ModuleEntry[],
  calculations: readonly DashboardCalculation[],
): readonly ModuleEntry[] {
  if (calculations.length === 0) return entries;
  return entries.map((entry) => {
    const results = calculations.flatMap((calculation) => resultOf(entry, calculation));
    const answers = Object.fromEntries([...Object.entries(entry.answers ?? {}), ...results]);
    return { ...entry, answers };
  });
}
