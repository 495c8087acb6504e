import { expect, test } from 'vitest';
import { menuLink, parseLink, splitLinks } from './links';

const linksIn = (text: string) =>
  splitLinks(text).flatMap(({ text: written, link }) => (link ? [[written, link.href]] : []));

test.each([
  ['see (https://a.id/x). ok', 'https://a.id/x', 'https://a.id/x'],
  ['(https://a.id/a_(b))', 'https://a.id/a_(b)', 'https://a.id/a_(b)'],
  ['https://a.id/a_(b)!', 'https://a.id/a_(b)', 'https://a.id/a_(b)'],
  ['\u201chttps://a.id/q\u201d', 'https://a.id/q', 'https://a.id/q'],
  ['WWW.Example.COM', 'WWW.Example.COM', 'https://www.example.com/'],
  ['http://localhost:8080/a', 'http://localhost:8080/a', 'http://localhost:8080/a'],
  ['<https://a.id>', 'https://a.id', 'https://a.id/'],
  ['https://127.0.0.1/x', 'https://127.0.0.1/x', 'https://127.0.0.1/x'],
])('%j holds %s', (text, written, href) => {
  expect(linksIn(text)).toEqual([[written, href]]);
});

test.each([
  'https://ana:secret@a.id',
  'https://ana@a.id',
  'https://intranet/x',
  'https://[::1]/',
  'xhttps://a.id',
  'ftp://a.id',
  'https://a..id',
  'https://a-.id',
  'https://a.id./x',
  'www.',
  'https://',
])('%s is no link', (text) => {
  expect(linksIn(text)).toEqual([]);
});

test('joining the segments gives the original text', () => {
  for (const text of ['', 'plain', 'www.a.id, https://b.id/(x)) and http://%zz', 'https://a.id']) {
    expect(
      splitLinks(text)
        .map((segment) => segment.text)
        .join(''),
    ).toBe(text);
  }
  expect(splitLinks('https://a.id')).toHaveLength(1);
});

test('only web addresses are parsed', () => {
  expect(parseLink('HTTPS://A.ID:444/b')).toEqual({ href: 'https://a.id:444/b', host: 'a.id' });
  expect(parseLink('javascript:alert(1)//a.id')).toBeUndefined();
  expect(parseLink('ftp://a.id')).toBeUndefined();
  expect(parseLink('a.id')).toBeUndefined();
});

test('a menu offers the pressed link, else the first', () => {
  const text = 'https://a.id or https://b.id';
  expect(menuLink(text, 'https://b.id/')?.host).toBe('b.id');
  expect(menuLink(text, 'https://c.id/')?.host).toBe('a.id');
  expect(menuLink('none')).toBeUndefined();
});
