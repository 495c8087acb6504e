/** The modules on offer: the three built-in kinds, and one package in two versions. */

import type { Field, Module, ModuleKind } from './types';

/**
 * An entry without a catalogId is a built-in kind, which an install finds by leaving the catalogId
 * out. With formFields, the installer may send fields that replace defaultFields. The dashboard's
 * field, columns and weightField refer to field ids.
 */
export interface CatalogEntry {
  kind: ModuleKind;
  catalogId?: string;
  title?: string;
  description?: string;
  prompt?: string;
  defaultFields: Field[];
  formFields?: true;
  dashboard?: object[];
  packageId?: string;
  packageVersion?: string;
  version?: string;
}

/**
 * This version is kept out of the catalog list but must stay defined: modules installed from it
 * still look up their dashboard, version and upgrade here.
 */
const firstSales: CatalogEntry = {
  kind: 'form',
  catalogId: 'daily-sales-1',
  packageId: 'daily-sales',
  packageVersion: '1.0',
  title: 'Daily sales',
  description: 'Revenue and costs by sales channel, with a dashboard.',
  prompt: 'What did you sell today?',
  formFields: true,
  defaultFields: [
    { id: 'revenue', label: 'Revenue', kind: 'number', required: true },
    { id: 'cost', label: 'Cost', kind: 'number', required: false },
    {
      id: 'channel',
      label: 'Channel',
      kind: 'choice',
      required: true,
      options: ['Shop', 'Online', 'Market'],
    },
  ],
  dashboard: [
    { id: 'total', title: 'Total revenue', kind: 'metric', field: 'revenue', aggregate: 'sum' },
    { id: 'count', title: 'Reports', kind: 'metric' },
    { id: 'trend', title: 'Recent revenue', kind: 'bar', field: 'revenue' },
    {
      id: 'channels',
      title: 'Revenue by channel',
      kind: 'donut',
      columns: ['channel'],
      weightField: 'revenue',
    },
  ],
};

/**
 * The spread comes first so that the lines below it override the older version, while title,
 * prompt and dashboard carry over. The added field is optional, which is what keeps the upgrade
 * from the older version compatible.
 */
const sales: CatalogEntry = {
  ...firstSales,
  catalogId: 'daily-sales-2',
  packageVersion: '2.0',
  defaultFields: [
    ...firstSales.defaultFields,
    { id: 'day', label: 'Sales date', kind: 'date', required: false },
  ],
};

/**
 * List one version per package, since upgradeOf takes the first entry with a matching packageId as
 * the newest.
 */
export const catalog: CatalogEntry[] = [
  { kind: 'form', defaultFields: [], formFields: true, version: '1' },
  { kind: 'approval', defaultFields: [], formFields: true, version: '1' },
  { kind: 'business_report', defaultFields: [], version: '1' },
  sales,
];

/** Also finds a version that the catalog no longer lists. */
export const findDefinition = (kind: ModuleKind, catalogId: string | undefined) =>
  [...catalog, firstSales].find((one) => one.kind === kind && one.catalogId === catalogId);

/** The listed version of the module's package, when the module has another one. */
export function upgradeOf({ kind, catalogId, fields }: Module, mostFields: number) {
  // A module with 'daily-sales-1' leads to the package 'daily-sales', whose listed entry is
  // 'daily-sales-2'. Built-in kinds have no packageId and so never get an offer.
  const packageId = findDefinition(kind, catalogId)?.packageId;
  const newest = packageId && catalog.find((one) => one.packageId === packageId);
  if (!newest || newest.catalogId === catalogId) return undefined;
  // Fields are matched by id alone, so a field that the module already has keeps its own label and
  // kind.
  const addedFields = newest.defaultFields.filter(({ id }) => !fields.some((own) => own.id === id));
  const compatible =
    addedFields.every(({ required }) => !required) &&
    fields.length + addedFields.length <= mostFields;
  // An incompatible offer is returned too, so that the owner sees it, and the upgrade route
  // refuses it. A required new field would make it incompatible, as would too many fields; three
  // fields and one optional addition give 4 of 12, which fits.
  return { version: newest.packageVersion, catalogId: newest.catalogId, compatible, addedFields };
}
