/*
 * Pins which diagram sources and SVGs get through sanitising. Refused input has to come back as
 * undefined, and accepted input is compared with the exact text or data URI returned.
 */
import { expect, test } from 'vitest';
import { safeDiagramSource, svgDataUri } from './drawingSources';

test.each([
  ['---\ntitle: a\n---\ngraph %%{init: {}\n}%%TD', 'graph TD'],
  ['graph %%{init', undefined],
  ['graph <SCRIPT>', undefined],
  ['graph <scr%%{}%%ipt>', undefined],
  ['style a fill:url (x)', undefined],
  ['%%{a}%%', undefined],
  ['g'.repeat(5001), undefined],
])('the diagram %.40j is drawn as %j', (source, drawn) => {
  expect(safeDiagramSource(source)).toBe(drawn);
});

test('an SVG becomes the address of an image', () => {
  const start = 'data:image/svg+xml;charset=utf-8,';
  const named = '<svg xmlns="http://www.w3.org/2000/svg"/>';
  const whole = start + encodeURIComponent(named);
  // The `<svg>` inside the comment belongs to the skipped prolog, so the result starts at the real
  // root.
  expect(svgDataUri(` <?xml version="1.0"?> <!-- <svg> -->\n${named}`)).toBe(whole);
  expect(svgDataUri('<svg/>')).toBe(whole);
  expect(svgDataUri('<SVG></SVG>')).toContain(encodeURIComponent('<SVG xmlns='));
  expect(svgDataUri('<svgx>')).toBeUndefined();
  // A lone surrogate makes `encodeURIComponent` throw.
  expect(svgDataUri('<svg>\ud800</svg>')).toBeUndefined();
});
