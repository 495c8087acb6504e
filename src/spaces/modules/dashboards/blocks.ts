/** The kinds of dashboard block, the fields that each needs, and making a valid block. */
import { newMessageId } from '#/base/ids';
import type { DashboardBlock, ModuleField } from '#/net/types';
import { fieldsOfKind, findField, isValidLabel } from '#/spaces/modules/fields/moduleFields';
import type { BlockKind } from './types';

export const MAX_BLOCKS = 6;
export const MAX_TABLE_COLUMNS = 6;

export interface DashboardSourceSlot {
  /** The end of its text key. */
  label: string;
  kind: ModuleField['kind'];
  optional?: true;
}

const slots = (kind: ModuleField['kind'], ...labels: string[]): DashboardSourceSlot[] =>
  labels.map((label) => ({ label, kind }));

/** In the order in which the builder offers the kinds. A table takes any columns. */
export const dashboardSourceSlots: Record<BlockKind, DashboardSourceSlot[]> = {
  metric: [{ label: 'field', kind: 'number', optional: true }],
  table: [],
  bar: slots('number', 'field'),
  line: slots('number', 'field'),
  donut: slots('choice', 'category'),
  pie: slots('choice', 'category'),
  stacked: slots('choice', 'group', 'series'),
  heatmap: slots('choice', 'row', 'column'),
  map: [...slots('number', 'latitude', 'longitude'), ...slots('text', 'name')],
  floor: [
    ...slots('number', 'x', 'y', 'width', 'height'),
    ...slots('text', 'name'),
    { label: 'status', kind: 'choice', optional: true },
  ],
};

export const dashboardBlockKinds = Object.keys(dashboardSourceSlots) as BlockKind[];

export const isSectorKind = (kind: BlockKind) => kind === 'donut' || kind === 'pie';

/** The block's field ids in the order of its slots. */
export const sourcesOf = ({ columns, field }: Pick<DashboardBlock, 'columns' | 'field'>) =>
  columns?.length ? columns : field ? [field] : [];

type Fields = readonly ModuleField[];

function sourcesFit(kind: BlockKind, sources: readonly string[], fields: Fields): boolean {
  if (kind === 'table') return sources.every((id) => findField(fields, id));
  // A newer server may know further kinds.
  if (!dashboardBlockKinds.includes(kind)) return false;
  const wanted = dashboardSourceSlots[kind];
  return (
    sources.length <= wanted.length &&
    wanted.every((slot, at) =>
      sources[at] ? findField(fields, sources[at])?.kind === slot.kind : slot.optional,
    )
  );
}

const weightFits = (weightField: string | undefined, fields: Fields) =>
  !weightField || findField(fields, weightField)?.kind === 'number';

export interface BlockDraft extends Omit<DashboardBlock, 'field' | 'columns'> {
  /** A field id or the empty text for each slot; for a table, the chosen ids. */
  columns: readonly string[];
}

/** The draft for a new block, or for changing one. One of an unknown kind gets new sources. */
export function blockDraftOf(block?: DashboardBlock): BlockDraft {
  if (block && dashboardBlockKinds.includes(block.kind)) {
    return { ...block, columns: sourcesOf(block) };
  }
  const { id = `custom_${newMessageId()}`, title = '' } = block ?? {};
  return { id, title, kind: 'metric', columns: [] };
}

/** Undefined while the draft isn't a valid block. */
export function makeDashboardBlock(draft: BlockDraft, fields: Fields): DashboardBlock | undefined {
  const { id, kind, aggregate, weightField } = draft;
  const columns = draft.columns.filter(Boolean);
  const isValid =
    (!weightField || isSectorKind(kind)) &&
    weightFits(weightField, fields) &&
    isValidLabel(draft.title) &&
    !draft.title.includes('\0') &&
    new Set(columns).size === columns.length &&
    (kind !== 'table' || (columns.length > 0 && columns.length <= MAX_TABLE_COLUMNS)) &&
    sourcesFit(kind, kind === 'table' ? columns : draft.columns, fields);
  if (!isValid) return undefined;

  const block = { id, title: draft.title.trim(), kind };
  const [field] = columns;
  if (kind === 'bar' || kind === 'line') return { ...block, field };
  if (kind === 'metric')
    return field ? { ...block, field, ...(aggregate && { aggregate }) } : block;
  return { ...block, columns, ...(weightField && { weightField }) };
}

/** Whether the fields could fill every required slot of the kind. */
export function dashboardSourceAvailable(kind: BlockKind, fields: Fields): boolean {
  if (kind === 'table') return fields.length > 0;
  const required = dashboardSourceSlots[kind].filter((slot) => !slot.optional);
  return required.every(
    (slot) =>
      fieldsOfKind(fields, slot.kind).length >=
      required.filter((other) => other.kind === slot.kind).length,
  );
}

export const dashboardFieldsMatch = (blocks: readonly DashboardBlock[], fields: Fields) =>
  blocks.every(
    (block) =>
      weightFits(block.weightField, fields) && sourcesFit(block.kind, sourcesOf(block), fields),
  );

/** Every field that a block uses, with whether its kind must stay. A table takes any kind. */
export function dashboardFieldDependencies(blocks: readonly DashboardBlock[]) {
  const isKindFixed = new Map<string, boolean>();
  for (const block of blocks) {
    if (block.weightField) isKindFixed.set(block.weightField, true);
    for (const id of sourcesOf(block)) {
      isKindFixed.set(id, block.kind !== 'table' || !!isKindFixed.get(id));
    }
  }
  return isKindFixed;
}
