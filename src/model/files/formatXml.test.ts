/*
 * Compares indented XML with its exact expected text, and checks the line reported for malformed
 * input. Faults are tested in compact mode, which runs the same checks.
 */
import { expect, test } from 'vitest';
import { formatXml } from './formatXml';

test.each([
  ['<a><b>t</b></a>', '<a>\n  <b>t</b>\n</a>'],
  ['<a>  </a>', '<a></a>'],
  ['<p>a <b> b</b> </p>', '<p>a <b> b</b> </p>'],
  ['<!-- a -->', '<!-- a -->'],
  [
    '<?xml version="1.0"?>\n<!DOCTYPE a [<!ENTITY b ">">]><a x = \'>\'><b/></a >',
    '<?xml version="1.0"?>\n<!DOCTYPE a [<!ENTITY b ">">]>\n<a x = \'>\'>\n  <b/>\n</a >',
  ],
  ['<a><![CDATA[</a>]]></a>', '<a>\n  <![CDATA[</a>]]>\n</a>'],
])('%s is XML', (text, pretty) => {
  expect(formatXml(text, 'pretty')).toEqual({ ok: true, text: pretty });
});

test.each([
  ['<a/>\n x', 2],
  ['<a>\n\n', 3],
  ['</a>', 1],
  ['<a>\n</b>', 2],
  ['<a b></a>', 1],
  ['<a b="1></a>', 1],
  ['<!-- a', 1],
  ['', 1],
  [`${'<a>'.repeat(201)}${'</a>'.repeat(201)}`, 1],
])('%.20j is no XML, line %s', (text, line) => {
  expect(formatXml(text, 'compact')).toEqual({ ok: false, line });
});
