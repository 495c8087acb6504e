/*
 * Checks the JSON formatter by its exact output, and by the line it names when the text is no
 * JSON. The table of valid texts shows that escapes and numbers keep their spelling, and the last
 * test covers the length limits.
 */
import { expect, test } from 'vitest';
import { formatJson } from './formatJson';
import { formatPreview } from './previewText';

/**
 * `nested(201, '')` passes where `nested(201)` fails, because an empty innermost pair is written
 * at once and never counts as open.
 */
const nested = (depth: number, inner = '1') => '['.repeat(depth) + inner + ']'.repeat(depth);

test.each([
  [' { } ', '{}'],
  ['[1, -2.5e+3 , "\\u00e9\\n\u0080", true]', '[1,-2.5e+3,"\\u00e9\\n\u0080",true]'],
  ['{"a" : [ ] , "a":null}', '{"a":[],"a":null}'],
  ['7', '7'],
  [nested(200), nested(200)],
  [nested(201, ''), nested(201, '')],
])('%.40s is JSON', (text, compact) => {
  expect(formatJson(text, 'compact')).toEqual({ ok: true, text: compact });
});

test.each([
  ['', 1],
  ['[1,\n]', 2],
  ['[1]\n\n2', 3],
  ['{"a":1,}', 1],
  ["{'a':1}", 1],
  ['{"a" 1}', 1],
  ['01', 1],
  ['"a\nb"', 1],
  ['"\\x"', 1],
  ['"\\', 1],
  ['[1', 1],
  ['[1}', 1],
  ['tru', 1],
  [nested(201), 1],
])('%.20j is no JSON, line %s', (text, line) => {
  expect(formatJson(text, 'compact')).toEqual({ ok: false, line });
});

test('pretty JSON is indented, unless the result would be too long', () => {
  expect(formatJson('{"a":[1,2],"b":{}}', 'pretty')).toEqual({
    ok: true,
    text: '{\n  "a": [\n    1,\n    2\n  ],\n  "b": {}\n}',
  });
  // Indented, the 20,001 numbers take 20,003 lines, above the limit of 20,000. Compact output has
  // no limit.
  const long = `\n[${'1,'.repeat(20_000)}1]`;
  expect(formatPreview('json', long, 'pretty')).toEqual({ ok: true, text: long, limited: true });
  expect(formatPreview('json', long, 'compact')).toEqual({ ok: true, text: long.trim() });
  expect(formatJson(`["${'x'.repeat(3_000_000)}"]`, 'compact').ok).toBe(true);
});
