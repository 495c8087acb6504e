/*
 * Runs typed phone numbers, addresses and handles through the parsers and compares the canonical
 * form, or undefined for a refusal. The tables hold near misses on both sides of a limit, so a
 * loosened pattern or a changed order of replacements shows up as a single failing row.
 */
import { expect, test } from 'vitest';
import {
  formatPhone,
  normalizeEmail,
  normalizePhone,
  parseContact,
  parseLookup,
} from './contactInput';

// `628123` starts with the country code but is too short to be complete, so 62 is put before it.
// `12345` becomes 6212345, whose seven digits are one below the minimum.
test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['812 3456 7890', '+6281234567890'],
  ['+62 (0)812 3456 7890', '+6281234567890'],
  ['0062 812 3456 7890', '+6281234567890'],
  ['+620812 3456 7890', '+6281234567890'],
  ['6281234567890', '+6281234567890'],
  ['628123', '+62628123'],
  ['12345', undefined],
  ['+1 (415) 555-0100', '+14155550100'],
  ['\uff0b\uff16\uff12\uff18\uff11\uff12\uff13\uff14\uff15\uff16\uff17', '+6281234567'],
  ['\u0660\u0668\u0661\u06f2\u0663\u0664\u0665\u0666\u0667', '+6281234567'],
  ['\u202a0812\u200b3456789\u202c', '+628123456789'],
  ['0812 ext 3', undefined],
  ['++62812345678', undefined],
  ['+0812345678', undefined],
  ['1234567890123456', undefined],
  ['', undefined],
])('phone number %j is %s', (typed, phone) => {
  expect(normalizePhone(typed)).toBe(phone);
});

test.each([
  [' Ana.B+x@Mail.Example.COM ', 'ana.b+x@mail.example.com'],
  ['a@b@c.de', undefined],
  ['.ana@mail.id', undefined],
  ['ana..b@mail.id', undefined],
  ['ana@-mail.id', undefined],
  ['ana@mail.i', undefined],
  ['ana@mail', undefined],
  ['a@b.c', undefined],
  [`${'a'.repeat(65)}@mail.id`, undefined],
])('address %j is %s', (typed, address) => {
  expect(normalizeEmail(typed)).toBe(address);
});

test.each([
  ['\uff20Sari_99', '@Sari_99'],
  ['@abcd', undefined],
  ['Ana@mail.id', 'ana@mail.id'],
  ['0812 3456 789', '+628123456789'],
])('%j is looked up as %s', (typed, value) => {
  expect(parseLookup(typed)).toBe(value);
});

test('a further contact is a number or an address, never a handle', () => {
  expect(parseContact('0412 345 678', '61')).toEqual({ kind: 'phone', value: '+61412345678' });
  expect(parseContact('a\uff20mail.id')).toEqual({ kind: 'email', value: 'a@mail.id' });
  expect(parseContact('@sari_99')).toBeUndefined();
});

test('Indonesian numbers are grouped, others stay', () => {
  expect(formatPhone('+6281234567890')).toBe('+62 812 3456 7890');
  expect(formatPhone('+6281234567')).toBe('+62 812 3456 7');
  expect(formatPhone('+14155550100')).toBe('+14155550100');
});
