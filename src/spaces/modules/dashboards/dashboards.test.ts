/*
 * Checks the dashboard helpers without rendering anything: drafts become blocks, blocks are
 * matched against fields, layouts order blocks and bound rooms, and filters pick entries by day.
 * Most cases pass literal data, with `OUTLET_FIELDS`, `moduleOf` and `entryOf` as the shared seed.
 * The expected values therefore depend on the ids and kinds of the seed's fields, such as `cost`
 * being a number.
 */
import { expect, test } from 'vitest';
import type { DashboardBlock, SpaceModule } from '#/net/types';
import { EVERY_BLOCK, entryOf, moduleOf, OUTLET_FIELDS } from '#test/moduleSeed';
import {
  type BlockDraft,
  blockDraftOf,
  dashboardFieldDependencies,
  dashboardFieldsMatch,
  makeDashboardBlock,
} from './blocks';
import { editableLayout, saveBlock } from './editor/layoutEdits';
import { dashboardPeriodEntries } from './filters';
import { changeDashboardRoom, dashboardVisibleBlocks } from './layout';
import { shownDashboard } from './shownDashboard';
import type { DashboardFilters } from './types';

/**
 * Fills the five required slots of a floor plan in slot order: four numbers, then a text. Only the
 * optional `status` slot is left over.
 */
const plan = ['x', 'y', 'w', 'h', 'outlet'];

// Each row gives the part of the draft that differs, then the members that the block adds to id,
// title and kind, or undefined for a refused draft. An empty optional slot is dropped, and a
// metric without a field loses its `aggregate` too, while an empty required slot refuses the whole
// draft. The long table fails on its count: five ids of `plan` and two more make seven, over the
// limit of six.
test.each<[Partial<BlockDraft>, Partial<DashboardBlock> | undefined]>([
  [{ kind: 'metric', columns: [''], aggregate: 'sum' }, {}],
  [
    { kind: 'metric', columns: ['cost'], aggregate: 'sum' },
    { field: 'cost', aggregate: 'sum' },
  ],
  [{ kind: 'floor', columns: [...plan, ''] }, { columns: plan }],
  [{ kind: 'floor', columns: ['x', '', 'w', 'h', 'outlet'] }, undefined],
  [{ kind: 'bar', columns: ['cost'], weightField: 'cost' }, undefined],
  [{ kind: 'pie', columns: ['status'], weightField: 'day' }, undefined],
  [{ kind: 'stacked', columns: ['status', 'status'] }, undefined],
  [{ kind: 'table', columns: [...plan, 'day', 'cost'] }, undefined],
  [{ kind: 'table', columns: ['gone'] }, undefined],
  [{ kind: 'metric', title: 'a\0' }, undefined],
])('a draft becomes a block or nothing: %j', (part, expected) => {
  // `part` is spread last so that a row can replace the title. The spaces in ' T ' show that a
  // valid title is trimmed.
  const draft: BlockDraft = { id: 'b', title: ' T ', kind: 'metric', columns: [], ...part };
  expect(makeDashboardBlock(draft, OUTLET_FIELDS)).toEqual(
    expected && { id: 'b', title: 'T', kind: draft.kind, ...expected },
  );
});

// Only id and title survive from an unknown kind. The draft restarts as a metric without columns,
// which is valid at once because a metric's one slot is optional.
test("a block of a newer server's kind can be given a known one", () => {
  const newer = { id: 'b', title: 'T', kind: 'gauge', columns: ['x'] } as unknown as DashboardBlock;
  const changed = makeDashboardBlock(blockDraftOf(newer), OUTLET_FIELDS);
  expect(changed).toEqual({ id: 'b', title: 'T', kind: 'metric' });
});

test('a field keeps its kind when a block other than a table uses it', () => {
  const blocks: DashboardBlock[] = [
    { id: 'a', title: '', kind: 'bar', field: 'cost' },
    { id: 'b', title: '', kind: 'table', columns: ['cost', 'day'] },
  ];
  // `cost` is fixed by the bar first, and the later table must not loosen it. `day` is used by the
  // table alone, so it stays free.
  expect(Object.fromEntries(dashboardFieldDependencies(blocks))).toEqual({
    cost: true,
    day: false,
  });
  const asText = (id: string) =>
    OUTLET_FIELDS.map((one) => (one.id === id ? { ...one, kind: 'text' as const } : one));
  // With `day` turned to text both blocks still fit, but with `cost` as text the bar has no number
  // to draw.
  expect(['day', 'cost'].map((id) => dashboardFieldsMatch(blocks, asText(id)))).toEqual([
    true,
    false,
  ]);
});

test('a layout orders, renames and hides blocks; one that it does not name comes last', () => {
  const blocks = [...'abcd'].map((id): DashboardBlock => ({ id, title: id, kind: 'metric' }));
  // Covers a setting without a block, a hidden block, an empty title that falls back to the
  // block's own, and a second setting for `c` that neither repeats the block nor undoes its title.
  // `a` has no setting, so it comes last.
  const settings = [
    { id: 'gone' },
    { id: 'c', title: 'C' },
    { id: 'd', hidden: true },
    { id: 'b', title: '' },
    { id: 'c' },
  ];
  expect(dashboardVisibleBlocks(blocks, { blocks: settings }).map(({ title }) => title)).toEqual([
    'C',
    'b',
    'a',
  ]);
});

test('rooms stay inside the plan, and go when their block stops being a floor plan', () => {
  const room = { blockId: 'floor', name: 'A', x: 10, y: 10, width: 10, height: 10 };
  // A width of 150 is cut to 100, which leaves room only at x 0. The height can't fall below 1.
  expect(changeDashboardRoom(room, { width: 150, height: 0.4 })).toMatchObject({
    x: 0,
    width: 100,
    height: 1,
  });
  // With a width of 10, x can be 90 at most, and 2.5 is rounded up to 3.
  expect(changeDashboardRoom(room, { x: 95, y: 2.5 })).toMatchObject({ x: 90, y: 3 });
  const rooms = [room, { ...room, blockId: 'bar' }];
  const layout = editableLayout(moduleOf({ dashboardLayout: { ...EVERY_BLOCK, rooms } }));
  expect(layout.rooms).toEqual([room]);
  expect(saveBlock(layout, { id: 'floor', title: '', kind: 'metric' }).rooms).toEqual([]);
});

/**
 * Out of order on purpose, to show the sorting. 2024 is a leap year, so 02-29 is a real day, while
 * 02-30 is none and is counted by no period.
 */
const days = ['02-23', '03-02', '02-24', '03-01', '02-01', '01-31', '02-29', '02-30'];

// The expected days run from newest to oldest. Seven days include today, so they reach back to
// 02-24 and leave out 02-23; thirty reach 02-01 and leave out 01-31. Only 'all' takes the later
// day 03-02.
test.each<[Omit<DashboardFilters, 'categories'>, string]>([
  [{ period: 'today' }, '03-01'],
  [{ period: 'yesterday' }, '02-29'],
  [{ period: '7d' }, '03-01 02-29 02-24'],
  [{ period: '30d' }, '03-01 02-29 02-24 02-23 02-01'],
  [{ period: 'all' }, '03-02 03-01 02-29 02-24 02-23 02-01 01-31'],
  [{ period: 'custom', range: { from: '2024-02-01', to: '2024-02-23' } }, '02-23 02-01'],
  [{ period: 'custom', range: { from: '2024-03-01', to: '2024-02-01' } }, ''],
  [{ period: 'custom', range: { from: '1899-01-01', to: '2024-03-01' } }, ''],
])('on 1 March 2024, %j counts %s', (filters, expected) => {
  const entries = days.map((id) => entryOf({ day: `2024-${id}` }, { id }));
  const counted = dashboardPeriodEntries(
    entries,
    { ...filters, categories: [] },
    'day',
    '2024-03-01',
  );
  expect(counted.map(({ id }) => id).join(' ')).toBe(expected);
});

test('without a date field an entry counts under the local day of its arrival', () => {
  // Months count from 0 here, so these are the last and first minute of 1 March and the last
  // minute of 29 February, in local time. The ISO text is in UTC and can name another day, so
  // cutting the date out of it would fail in some time zones.
  const times = [new Date(2024, 2, 1, 23, 59), new Date(2024, 2, 1), new Date(2024, 1, 29, 23, 59)];
  const entries = [...times.map((time) => time.toISOString()), 'soon'].map((createdAt) =>
    entryOf({}, { createdAt }),
  );
  const today = { period: 'today', categories: [] } as const;
  expect(dashboardPeriodEntries(entries, today, undefined, '2024-03-01')).toEqual(
    entries.slice(0, 2),
  );
});

test('null members read as absent ones', () => {
  const layout = { calculations: null, dateField: null, blocks: null, rooms: null, custom: null };
  const sparse = {
    ...moduleOf(),
    fields: null,
    entries: null,
    dashboard: null,
    dashboardLayout: layout,
  };
  const module = sparse as unknown as SpaceModule;
  expect(shownDashboard(module, { period: 'today', categories: [['a', 'b']] })).toMatchObject({
    ...{ entries: [], fields: [], blocks: [] },
    filters: { categories: [] },
  });
  // `JSON.stringify` prints null members but leaves out undefined ones, so this text proves that
  // no null remains in the layout.
  expect(JSON.stringify(editableLayout(module))).toBe('{"blocks":[],"rooms":[],"custom":[]}');
});
