/** A module whose dashboard has a block of every kind, as records or on the local server. */
import type { DashboardLayout, ModuleEntry, ModuleField, SpaceModule } from '#/net/types';
import type { TestClient } from '#server/testClient';

const field = (label: string, kind: ModuleField['kind'], options?: string[]): ModuleField => ({
  id: label.toLowerCase(),
  label,
  kind,
  required: false,
  options,
});

export const OUTLET_FIELDS = [
  field('Outlet', 'text'),
  field('Day', 'date'),
  field('Channel', 'choice', ['Shop', 'Online', 'Market']),
  field('Status', 'choice', ['Open', 'Busy', 'Closed']),
  ...['Revenue', 'Cost', 'Lat', 'Lon', 'X', 'Y', 'W', 'H'].map((label) => field(label, 'number')),
];

export const EVERY_BLOCK: DashboardLayout = {
  calculations: [
    { id: 'calc_profit', label: 'Profit', left: 'revenue', operation: 'subtract', right: 'cost' },
  ],
  dateField: 'day',
  dateGroup: 'day',
  custom: [
    { id: 'total', title: 'Total revenue', kind: 'metric', field: 'revenue', aggregate: 'sum' },
    { id: 'count', title: 'Reports', kind: 'metric' },
    { id: 'profit', title: 'Total profit', kind: 'metric', field: 'calc_profit', aggregate: 'sum' },
    { id: 'bar', title: 'Profit by day', kind: 'bar', field: 'calc_profit' },
    { id: 'line', title: 'Revenue by day', kind: 'line', field: 'revenue' },
    {
      id: 'donut',
      title: 'Revenue by channel',
      kind: 'donut',
      columns: ['channel'],
      weightField: 'revenue',
    },
    { id: 'pie', title: 'Reports by status', kind: 'pie', columns: ['status'] },
    { id: 'stacked', title: 'Status by channel', kind: 'stacked', columns: ['channel', 'status'] },
    { id: 'heatmap', title: 'Busy channels', kind: 'heatmap', columns: ['channel', 'status'] },
    { id: 'map', title: 'Outlets', kind: 'map', columns: ['lat', 'lon', 'outlet'] },
    {
      id: 'floor',
      title: 'Stands',
      kind: 'floor',
      columns: ['x', 'y', 'w', 'h', 'outlet', 'status'],
    },
    { id: 'table', title: 'Latest', kind: 'table', columns: ['outlet', 'calc_profit'] },
  ],
};

/** Name, latitude, longitude, and the stand on the floor plan. Only the last is far from the rest. */
const OUTLETS = [
  'Jakarta -6.2 106.8 4 4 44 30',
  'Medan 3.6 98.7 48 4 48 30',
  'Makassar -5.1 119.4 4 40 28 56',
  'Jayapura -2.5 140.7 38 40 58 24',
  'Lima -12 -77 38 70 20 26',
].map((line) => line.split(' '));

/** The answers of the nth entry: a day of March 2026, and Lima only by the channel "Market". */
export function outletAnswers(n: number): Record<string, string> {
  const place = n % OUTLETS.length;
  const [outlet = '', lat = '', lon = '', x = '', y = '', w = '', h = ''] = OUTLETS[place]!;
  return {
    ...{ outlet, lat, lon, x, y, w, h },
    day: `2026-03-${String(1 + (n % 28)).padStart(2, '0')}`,
    channel: ['Shop', 'Online', 'Shop', 'Shop', 'Market'][place]!,
    status: ['Open', 'Busy', 'Open', 'Closed'][n % 4]!,
    revenue: `${120_000 + ((n * 370_000) % 900_000)}.5`,
    cost: '300000',
  };
}

export const entryOf = (
  answers: ModuleEntry['answers'],
  rest?: Partial<ModuleEntry>,
): ModuleEntry => ({
  ...{ id: 'e1', authorId: 'u1', createdAt: '2026-03-01T12:00:00Z', status: 'submitted' },
  answers,
  ...rest,
});

export const moduleOf = (part: Partial<SpaceModule> = {}): SpaceModule => ({
  ...{ id: 'd1', kind: 'form', title: 'Outlets', prompt: '', role: 'owner', state: 'active' },
  ...{ available: true, review: false, webhookActive: false, entries: [] },
  ...part,
});

type Client = Pick<TestClient, 'get'>;

/** Installs the module "Outlets" and returns its path. */
export async function seedOutlets(
  owner: Client,
  spaceId: string,
  entries: number,
): Promise<string> {
  const modules = `/v1/spaces/${spaceId}/modules`;
  const form = {
    kind: 'form',
    title: 'Outlets',
    prompt: 'How was the day?',
    fields: OUTLET_FIELDS,
  };
  const path = `${modules}/${(await owner.get(`POST ${modules}`, form)).id}`;
  await owner.get(`PUT ${path}/dashboard-layout`, EVERY_BLOCK);
  for (let n = 0; n < entries; n++) {
    await owner.get(`PUT ${path}/entries/e${n}`, { answers: outletAnswers(n) });
  }
  return path;
}

/** Makes the group "Team", links the space to it, and returns the group's id. */
export async function seedLinkedGroup(
  owner: Client,
  spaceId: string,
  memberIds: string[],
): Promise<string> {
  const { id } = await owner.get('POST /v1/conversations', {
    kind: 'group',
    title: 'Team',
    memberIds,
  });
  await owner.get(`POST /v1/conversations/${id}/messages`, { id: `hello-${id}`, body: 'Hello' });
  await owner.get(`POST /v1/spaces/${spaceId}/links`, { groupId: id, memberRole: 'viewer' });
  return id;
}
