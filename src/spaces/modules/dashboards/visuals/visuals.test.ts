/*
 * Runs seeded blocks through `dashboardVisual` and checks the list text, the geometry of the
 * shapes and the number of skipped entries. The expected coordinates follow from the layout
 * constants of each drawing, so a change to a radius, row step or margin changes them too. The
 * last tests work without `draw`: they check the ink chosen for coloured cells, and probe the
 * world outline with points known to be land or water.
 */
import { expect, test } from 'vitest';
import type { DashboardRoom, ModuleAnswers } from '#/net/types';
import { colors } from '#/ui/theme/tokens';
import { EVERY_BLOCK, entryOf, OUTLET_FIELDS } from '#test/moduleSeed';
import { blendOver, colorAt, inkOnShape } from './colors';
import { dashboardVisual } from './dashboardVisual';
import { dashboardWorldLand } from './worldLand';

/**
 * `blockId` must be the id of a block in `EVERY_BLOCK.custom` whose kind is drawn, since both
 * lookups are asserted. `legend` joins each label and value into one string, which keeps the
 * expectations short.
 */
function draw(blockId: string, answers: ModuleAnswers[], rooms?: DashboardRoom[]) {
  const block = EVERY_BLOCK.custom!.find(({ id }) => id === blockId)!;
  const entries = answers.map((one) => entryOf(one));
  const visual = dashboardVisual({ entries, fields: OUTLET_FIELDS, block, locale: 'en', rooms })!;
  return { ...visual, legend: visual.values.map(({ label, value }) => `${label}: ${value}`) };
}

test('sectors weigh exact sums, keep their colour, and close a whole circle with two arcs', () => {
  // 1000.1 and 0.2 add up to exactly 1000.3. The negative and the empty weight make the two
  // skipped entries. Post isn't an option, so its 9 is neither drawn nor counted as skipped.
  const weights = ['1000.1', '0.2', '-1', ''].map((revenue) => ({ channel: 'Online', revenue }));
  const donut = draw('donut', [...weights, { channel: 'Post', revenue: '9' }]);
  expect(donut).toMatchObject({ legend: ['Online: 1,000.3 · 100.0%'], skipped: 2 });
  expect(donut.shapes).toMatchObject([
    {
      fill: colorAt(1),
      path: 'M 160 11 A 65 65 0 0 1 160 141 A 65 65 0 0 1 160 11 L 160 35 A 41 41 0 0 0 160 117 A 41 41 0 0 0 160 35 Z',
    },
  ]);
  // Three of four entries are 0.75 of a turn: the first sector ends at the far left, `95 76`, with
  // the large-arc flag set. The other quarter returns to the top.
  expect(
    draw(
      'pie',
      ['Open', 'Open', 'Open', 'Busy'].map((status) => ({ status })),
    ).shapes,
  ).toMatchObject([
    { path: 'M 160 11 A 65 65 0 1 1 95 76 L 160 76 Z' },
    { path: 'M 95 76 A 65 65 0 0 1 160 11 L 160 76 Z' },
  ]);
});

test('stacked bars leave an empty row out; a heatmap keeps it', () => {
  const answers = ['Shop Open', 'Shop Busy', 'Market Busy'].map((pair) => {
    const [channel = '', status = ''] = pair.split(' ');
    return { channel, status };
  });
  // Shop has the largest total, 2, so each entry is 296 / 2 = 148 wide. Market moves up to the
  // second row, at 27 + 6 = 33, because the empty channel is left out before rows are numbered.
  const stacked = draw('stacked', answers);
  expect(stacked.legend).toEqual(['1. Shop · Open: 1', '1. Shop · Busy: 1', '2. Market · Busy: 1']);
  expect(stacked.shapes.filter(({ kind }) => kind === 'rect')).toMatchObject([
    { x: 24, y: 6, width: 148 },
    { x: 172, y: 6, width: 148 },
    { x: 24, y: 33, width: 148 },
  ]);
  // All three channels stay: 3 × 27 + 12 = 93 high, with 3 × 3 = 9 cells. Without entries there
  // are no cells.
  const heatmap = draw('heatmap', answers);
  expect([heatmap.height, heatmap.values.length, draw('heatmap', []).values]).toEqual([93, 9, []]);
});

test('a map zooms to its places, counts unusable entries and stops at 80', () => {
  const place = (outlet: string, lat: string, lon: string) => ({ outlet, lat, lon });
  // Latitude 91 is off the globe, so the first A is skipped and the second takes the name; the
  // third is passed over without counting. B lacks a latitude and is skipped, while the blank
  // entry isn't counted.
  const one = draw('map', [
    place('A', '91', '0'),
    place('A', '5', '10'),
    place('A', '6', '6'),
    place('B', ' ', '1'),
    {},
  ]);
  expect(one).toMatchObject({ legend: ['1. A: 5.0000, 10.0000'], skipped: 2 });
  // A single place uses the smallest spans: the lesser of 296 / 8 = 37 and 136 / 5 = 27.2. The
  // offsets, 160 - 272 = -112 and 80 + 136 = 216, put the pin at the centre.
  expect(one.shapes.slice(0, 2)).toMatchObject([
    { transform: 'matrix(27.2 0 0 27.2 -112 216)' },
    { x: 160, y: 80 },
  ]);
  // Longitudes step by 4 from -160, so the 80 places kept span 316 degrees. That is over 180 and
  // gives the whole world at 146 / 180.
  const many = draw(
    'map',
    Array.from({ length: 81 }, (_, n) => place(`P${n}`, '0', String(4 * n - 160))),
  );
  expect(many.values).toHaveLength(80);
  expect(many.shapes[0]).toMatchObject({
    transform: expect.stringMatching(/^matrix\(0\.8111.* 160 80\)$/),
  });
});

test('a floor plan takes the rooms that fit, and the owner’s placement first', () => {
  const room = (outlet: string, w: string) => ({ outlet, x: '95', y: '0', w, h: '10' });
  const saved = { blockId: 'floor', name: 'C', x: 0, y: 0, width: 50, height: 50 };
  // A ends a hair past the edge and is tolerated, B ends at 101 and is skipped, and C has no
  // numbers of its own but a saved placement. A is too narrow for its number, so the one label is
  // C's 2.
  const { rooms, skipped, shapes } = draw(
    'floor',
    [room('A', '5.0000000001'), room('B', '6'), { outlet: 'C' }],
    [saved],
  );
  expect([rooms?.map(({ name }) => name), skipped]).toEqual([['A', 'C'], 1]);
  expect(shapes.filter(({ kind }) => kind === 'label')).toMatchObject([
    { text: '2', x: 80, y: 84 },
  ]);
});

test('numbers on a cell take the ink that contrasts with it', () => {
  expect(blendOver('#ffffff', '#000000', 0.5)).toBe('#808080');
  const { light } = colors;
  // 0.36 is the lower bound for a filled heatmap cell: over the light surface the colour is pale
  // enough for the dark ink.
  expect([0.36, 1].map((opacity) => inkOnShape(colorAt(8), opacity, light))).toEqual([
    light.fg,
    light['accent-fg'],
  ]);
});

/** The even-odd rule: a ray from a point on land crosses the outline an odd number of times. */
function isLand(latitude: number, longitude: number): boolean {
  // The outline is stored with y growing downwards, so north is negative.
  const y = -latitude;
  let crossings = 0;
  // Drops the leading `M` and the final `Z`, so that splitting at `ZM` leaves one bare list of
  // points for each ring.
  for (const ring of dashboardWorldLand.slice(1, -1).split('ZM')) {
    const points = ring.split('L').map((point) => point.split(',').map(Number) as [number, number]);
    for (const [at, [bx, by]] of points.entries()) {
      // At index 0 this reads the last point, which closes the ring.
      const [ax, ay] = points.at(at - 1)!;
      // An edge counts when exactly one end lies above the ray. A corner shared by two edges is
      // thus not counted twice in passing, and a level edge never reaches the division by `by -
      // ay`.
      if (ay > y !== by > y && longitude < ax + ((y - ay) * (bx - ax)) / (by - ay)) crossings += 1;
    }
  }
  // Water enclosed by land, such as the Caspian Sea, gives an even number, because the ray crosses
  // the inner shore as well as the outer one.
  return crossings % 2 === 1;
}

test.each([
  ['Borneo', 0.55, 114, true],
  ['Chukotka, east of the date line', 67.05, -177, true],
  ['Siberia at that latitude', 67.05, 100, true],
  ['the Norwegian Sea at that latitude', 67.05, 0, false],
  ['the Atlantic at the latitude of Fiji', -16.55, -20, false],
  ['the Caspian Sea', 42.05, 50.5, false],
  ['inner Antarctica', -88, 0, true],
  ['the Ross Sea', -75.05, -175, false],
])('the land outline is right about %s', (_, latitude, longitude, expected) => {
  expect(isLand(latitude, longitude)).toBe(expected);
});
