/*
 * Checks the exact text of both CSV exports and when they are withheld. One module serves as the
 * copy on screen, and each case passes a changed version of it as the freshly read one. The export
 * must survive changes that don't reach the file and give undefined for those that do.
 */
import { beforeEach, expect, test } from 'vitest';
import { setLocale } from '#/i18n/locale';
import type { SpaceModule } from '#/net/types';
import { shownDashboard } from '#/spaces/modules/dashboards/shownDashboard';
import { entryOf, moduleOf } from '#test/moduleSeed';
import { dashboardCsvName, verifiedDashboardCsv } from './dashboardCsv';
import { verifiedModuleEntriesCsv } from './entriesCsv';

// The expected headers are English. `void` drops the result, since vitest treats a function
// returned from this hook as a cleanup.
beforeEach(() => void setLocale('en'));

/**
 * The values are picked to be awkward: a label with a comma, a choice that looks like a negative
 * number, and a title that starts like a formula. `f` adds `n` to itself, so -12.50 becomes -25.
 */
const module = moduleOf({
  fields: [
    { id: 'n', label: 'Sum, net', kind: 'number', required: true },
    { id: 'c', label: 'Kind', kind: 'choice', required: true, options: ['-1', 'b'] },
  ],
  entries: [entryOf({ n: '-12.50', c: '-1' })],
  dashboard: [{ id: 'pie', title: 'Kinds', kind: 'pie', columns: ['c'] }],
  dashboardLayout: {
    calculations: [{ id: 'f', label: 'Twice', left: 'n', operation: 'add', right: 'n' }],
    custom: [{ id: 'm', title: '=Total', kind: 'metric', field: 'f', aggregate: 'sum' }],
  },
});
const withEntry = (c: string) => ({ entries: [entryOf({ n: '1', c }), ...module.entries] });

test('the entries are exported with numbers bare and texts guarded, unless they have changed', () => {
  const exported = (change: Partial<SpaceModule>) =>
    verifiedModuleEntriesCsv(module, { ...module, ...change }, () => '');
  // The new title doesn't appear in the file, so the export goes through. The numeric -12.50 stays
  // bare, while the choice -1 is text and gets an apostrophe. The empty name gives the text for an
  // unknown author.
  expect(exported({ title: 'Renamed' })).toBe(
    '\uFEFFSubmitted by,Submission time,Status,"Sum, net",Kind\r\n' +
      "Account unavailable,2026-03-01T12:00:00Z,Submitted,-12.50,'-1\r\n",
  );
  for (const change of [withEntry('b'), { role: 'viewer' }, { state: 'detached' }] as const) {
    expect(exported(change)).toBeUndefined();
  }
});

test('a dashboard is exported only while the server’s copy gives the same file', () => {
  // The filter on -1 decides which new entries matter below.
  const shown = shownDashboard(module, { period: 'all', categories: [['c', '-1']] });
  const exported = (change: Partial<SpaceModule>) =>
    verifiedDashboardCsv(module, { ...module, ...change }, shown);
  // The added entry has the choice b, which the filter leaves out, so the file is the same and may
  // be exported.
  expect(exported(withEntry('b'))?.split('\r\n')).toEqual([
    '\uFEFFrecord_type,entry_id,submitted_at,metric_id,metric_title,metric_value,"Sum, net [n]",Kind [c],Twice [f]',
    "metric,,,m,'=Total,-25,,,",
    "entry,e1,2026-03-01T12:00:00Z,,,,-12.50,'-1,-25",
    '',
  ]);
  // This time the added entry passes the filter and would move the total from -25 to -23.
  const changes: Partial<SpaceModule>[] = [
    withEntry('-1'),
    { role: 'viewer' },
    { available: false },
    { dashboard: [] },
  ];
  for (const change of changes) expect(exported(change)).toBeUndefined();
});

test('the file is named after the title and the period', () => {
  // Runs of other characters become one hyphen, and those at the ends are removed.
  expect(dashboardCsvName('/Penjualan Harian / Juni!', '7d')).toBe(
    'dashboard-penjualan-harian-juni-7d.csv',
  );
  // Nothing usable is left of this title, so the fixed word stands in.
  expect(dashboardCsvName('売上', 'all')).toBe('dashboard-ruang-all.csv');
});
