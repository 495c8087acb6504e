/*
 * Runs small chart XML through the whole path: it is zipped into an office package, read into a
 * model and laid out as shapes. Most expectations are exact coordinates at a width of 300 px, so a
 * change to a margin or to the rounding shows up here. `scale` and `shortNumber` are also called
 * directly, since their results decide the ticks and texts of every chart with axes.
 */
import { expect, test } from 'vitest';
import { open } from '#/preview/readers/office/officePackage';
import { packZip, plotXml, pointsXml } from '#test/officeFiles';
import type { ChartShape } from './chartDrawing';
import { chartShapes } from './chartShapes';
import { scale } from './plot';
import { readChart } from './readChart';
import { shortNumber } from './shortNumber';

/**
 * Null when the reader refuses the chart; `shapesOf` relies on getting a model.
 */
const chartOf = (xml: string) => readChart(open(packZip({ chart: xml }))!, 'chart');

/**
 * The type guard narrows the shapes to one kind, so that a test can read fields such as `d` or
 * `tip`.
 */
function shapesOf<Kind extends ChartShape['k']>(xml: string, kind: Kind) {
  const { shapes } = chartShapes(chartOf(xml)!, 300);
  return shapes.filter((shape): shape is ChartShape & { k: Kind } => shape.k === kind);
}
const textsOf = (xml: string) => shapesOf(xml, 'text').map(({ text }) => text);

test('reads a combined chart with its title, colours and second axis', () => {
  // The black fill belongs to a single point and is passed over for accent 3. "n/a" and 1e15
  // become null, the latter because the limit is exclusive. The blank line series is dropped, and
  // the other one is on the second axis because its axis id differs from that of the bars.
  const chart = chartOf(`<title><t>Sales </t><t>2024</t></title>
    <barChart><barDir val="col"/><grouping val="clustered"/><ser><tx><v>Fruit</v></tx>
      <dPt><solidFill><srgbClr val="000000"/></solidFill></dPt>
      <solidFill><schemeClr val="accent3"/></solidFill>
      <cat>${pointsXml(['A', 'B'])}</cat><val>${pointsXml([1, 'n/a', 1e15])}</val></ser>
      <axId val="1"/></barChart>
    ${plotXml('lineChart', [[' '], [5]], '<grouping val="stacked"/><axId val="2"/>')}
    <valAx><title><t>Axis</t></title></valAx>`);
  expect(chart).toEqual({
    title: 'Sales 2024',
    flat: false,
    labels: ['A', 'B', '3'],
    palette: expect.any(Array),
    series: [
      { name: 'Fruit', kind: 'bar', color: '#a5a5a5', values: [1, null, null] },
      { name: '', kind: 'line', second: true, values: [5, null, null] },
    ],
  });
});

// The refusals are an unsupported chart type, a 41st nested element and a chart without values. Of
// 13 series, 12 are kept.
test('refuses what it cannot draw, and reports what it left out', () => {
  const bars = plotXml('barChart', [[1]]);
  expect(
    [`${bars}<radarChart/>`, bars + '<a>'.repeat(41), plotXml('barChart', [[]])].map(chartOf),
  ).toEqual([null, null, null]);
  expect(chartOf(plotXml('barChart', Array(13).fill([1])))).toMatchObject({
    cut: true,
    series: { length: 12 },
  });
});

test('shortens numbers and picks round ticks', () => {
  expect([1234, 999.96, -1.25, 5e15, 0.0123, 0].map((value) => shortNumber(value, 'en'))).toEqual([
    '1.2K',
    '1000',
    '-1.2',
    '5000T',
    '0.012',
    '0',
  ]);
  expect(shortNumber(1234, 'id')).toBe('1,2 rb');
  // The rough step is 10 / 4 = 2.5, which is already a round one. For 3 to 37 it is 37 / 4 = 9.25,
  // which goes up to 10, and the axis starts at zero.
  expect(scale(-5, 5).ticks).toEqual([-5, -2.5, 0, 2.5, 5]);
  expect(scale(3, 37).ticks).toEqual([0, 10, 20, 30, 40]);
});

test('draws pie slices clockwise, and a single slice as a whole ring', () => {
  // The negative value draws nothing but keeps its place, so the last slice still has the label 3
  // and the third colour. Three quarters clockwise from the top end at nine o'clock, x 40.
  expect(shapesOf(plotXml('pieChart', [[3, -1, 1]]), 'path')).toMatchObject([
    { d: 'M 150 0 A 110 110 0 1 1 40 110 L 150 110 Z', tip: '1: 3 (75%)', fill: '#4472c4' },
    { tip: '3: 1 (25%)', fill: '#a5a5a5' },
  ]);
  // At this width, rounding puts both ends of the inner arc on one point.
  const [ring] = chartShapes(chartOf(plotXml('doughnutChart', [[1]]))!, 300.06).shapes;
  // The inner arc is written as two halves that meet at the bottom; one arc between equal points
  // would draw nothing.
  const inner = 'A 60.5 60.5 0 0 0 150.1 170.5 A 60.5 60.5 0 0 0 150 49.5';
  expect(ring).toMatchObject({ d: `M 150 0 A 110 110 0 1 1 149.9 0 L 150 49.5 ${inner} Z` });
});

test('stacks positive and negative values away from zero', () => {
  const bars = shapesOf(
    plotXml('barChart', [[5], [-5], [10]], '<grouping val="stacked"/>'),
    'rect',
  );
  // The axis runs from -5 to 15 at 8.5 px a unit, with zero at y 141.5. The 10 sits on top of the
  // 5, and the -5 hangs below zero. The slice leaves out the legend's swatches, which are rects
  // too.
  expect(bars.slice(0, 3).map(({ y, h }) => [y, h])).toEqual([
    [99, 42.5],
    [141.5, 42.5],
    [14, 85],
  ]);
  const full = plotXml(
    'barChart',
    [[1], [3]],
    '<barDir val="bar"/><grouping val="percentStacked"/>',
  );
  expect(textsOf(full).slice(0, 5)).toEqual(['0%', '25%', '50%', '75%', '100%']);
  expect(shapesOf(full, 'rect').slice(0, 2)).toMatchObject([
    { x: 14, w: 63, tip: '1: 1' },
    { x: 77, w: 189, tip: '1: 3' },
  ]);
});

test('the axis of a 100 per cent chart ends at 100%, however its shares round', () => {
  // The shares are 9/28, 18/28 and 1/28, whose floating-point sum may miss 1 slightly.
  const xml = plotXml('barChart', [[9], [18], [1]], '<grouping val="percentStacked"/>');
  expect(
    textsOf(xml)
      .filter((text) => text.endsWith('%'))
      .at(-1),
  ).toBe('100%');
});

test('breaks a line at a missing value, and places scatter points by their x values', () => {
  // The lone point after the gap becomes a path with just a move.
  expect(shapesOf(plotXml('lineChart', [[1, 2, '', 4]]), 'path').map(({ d }) => d)).toEqual([
    'M 49 141.5 L 119 99',
    'M 259 14',
  ]);
  const scatter = `<scatterChart><ser><xVal>${pointsXml([10, 30])}</xVal><yVal>${pointsXml([1, 4])}</yVal></ser></scatterChart>`;
  // The x axis spans 10 to 30 and, unlike a value axis, doesn't have to include zero.
  expect(shapesOf(scatter, 'dot')).toMatchObject([
    { x: 18, tip: '10; 1' },
    { x: 290, y: 14 },
  ]);
  expect(textsOf(scatter).slice(-3)).toEqual(['10', '20', '30']);
});

test.each(['barChart', 'areaChart', 'scatterChart', 'pieChart'])(
  'a %s of extreme values has only finite coordinates',
  (kind) => {
    for (const values of [[5e-324], [-5e-324], [0], [-9e14, 9e14, 1e-300]]) {
      const drawing = chartShapes(chartOf(plotXml(kind, [values]))!, 200);
      // `JSON.stringify` writes a NaN or infinite number as null; inside a path string the words
      // themselves would appear.
      expect(JSON.stringify(drawing)).not.toMatch(/null|NaN|Infinity/);
    }
  },
);
