/*
 * Checks the layers below the office readers: the XML scanner, the package with its caps and
 * shared budget, and the relations that are resolved from a part. Packages are built in memory,
 * and the scanner's callbacks are flattened into one string so that their order can be compared.
 */
import { expect, test } from 'vitest';
import { packZip, relationsXml } from '#test/officeFiles';
import { MAX_OFFICE_BYTES, MAX_OFFICE_PART } from './limits';
import { open } from './officePackage';
import { externalLinks, relations } from './relations';
import { scanXml } from './scanXml';

function eventsOf(xml: string): string | false {
  const events: string[] = [];
  const isAccepted = scanXml(xml, {
    open: (name, attributes) => events.push(`(${[name, ...attributes].join(' ')}`),
    text: (text) => events.push(text),
    close: (name) => events.push(`${name})`),
  });
  return isAccepted && events.join('|');
}

// Broken XML ends the scan but keeps the events so far; only a doctype makes the result false,
// even after an unclosed comment. Entities are decoded once, so `&amp;lt;` gives `&lt;`.
test.each([
  [`<?xml v="1"?><a x="1>2" y = '"'>t</a >`, '(a x,1>2 y,"|t|a)'],
  ['<w:t xml:space="preserve"> it\'s &amp;lt; </w:t>', "(t space,preserve| it's &lt; |t)"],
  ['<br/><br\n/>', '(br|br)|(br|br)'],
  ['<a x="1" b c="2">', '(a x,1'],
  ['<a>&#65;&#x1F600;&#x110000;&nbsp;&#0;</a>', '(a|A😀&#x110000;&nbsp;\ufffd|a)'],
  ['<a><!--><![CDATA[a<&lt;]]><!-- <b>', '(a|a<&lt;'],
  ['<a><b x="></b>', '(a'],
  ['<a/><!-- <!doctype -->', false],
])('scans %s', (xml, expected) => {
  expect(eventsOf(xml)).toBe(expected);
});

test('reads parts in any letter case and under their caps', () => {
  const office = open(packZip({ 'Word/A.xml': '\ufeffé', big: 'x'.repeat(MAX_OFFICE_PART + 1) }))!;
  expect(office('word/a.XML')).toEqual({ xml: 'é', cut: false });
  expect(office('constructor')).toBeNull();
  const { xml, cut } = office('big')!;
  expect([xml.length, cut]).toEqual([MAX_OFFICE_PART, true]);
  expect([office.bytes('big', 3), office.head('big', 3)]).toEqual([null, 'xxx']);
  // The content alone reaches the limit, and stored without compression the ZIP headers push the
  // file over it.
  expect(open(packZip({ a: new Uint8Array(MAX_OFFICE_BYTES) }, { isStored: true }))).toBeNull();
});

test('stops inflating after 64 MiB, also when the parts turn out to be damaged', () => {
  const zip = packZip({ big: 'x'.repeat(MAX_OFFICE_PART), small: 'x' });
  const office = open(zip)!;
  // Ten reads take 60 of the 64 MiB. The eleventh would be cut at 4 MiB, so it returns null and
  // marks the budget as spent, after which even a part of one byte is refused.
  expect(Array.from({ length: 12 }, () => office('big')).filter(Boolean)).toHaveLength(10);
  expect([office('small'), office.isExhausted()]).toEqual([null, true]);
  expect(office.reopen()('small')).not.toBeNull();

  // The packed size is at offset 20 of an entry in the ZIP's central directory. Two bytes less
  // make the stream break off near its end, after almost all the work.
  const packedSizeAt = zip.indexOf('PK\x01\x02') + 20;
  zip.writeUInt32LE(zip.readUInt32LE(packedSizeAt) - 2, packedSizeAt);
  const damaged = open(zip)!;
  // A failed read is charged an estimate from its packed size. Eleven use up the budget, and the
  // twelfth finds it at zero, which sets the flag.
  for (let i = 0; i < 12; i++) expect(damaged('big')).toBeNull();
  expect(damaged.isExhausted()).toBe(true);
});

test('resolves targets inside the package, and only web addresses outside it', () => {
  const targets = {
    a: 'media/./a.png',
    b: '../../b.xml',
    c: '/xl/c.png',
    web: 'HTTPS://example.org',
    script: 'javascript:alert(1)',
  };
  const office = open(packZip({ 'word/_rels/d.xml.rels': relationsXml(targets) }))!;
  // `../../b.xml` climbs above the root and stops there, giving `b.xml`. The script target appears
  // in neither list.
  expect([...relations(office, 'word/d.xml').values()]).toEqual([
    'word/media/a.png',
    'b.xml',
    'xl/c.png',
  ]);
  expect([...externalLinks(office, 'word/d.xml')]).toEqual([
    ['web', { href: 'https://example.org/', host: 'example.org' }],
  ]);
});
