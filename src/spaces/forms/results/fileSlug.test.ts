/*
 * Checks fileSlug on accents, path characters, a title without Latin letters, and the length
 * limit.
 */
import { expect, test } from 'vitest';
import { fileSlug } from './fileSlug';

test.each([
  ['Café Überblick!', 'cafe-uberblick'],
  ['../../etc', 'etc'],
  ['調査', 'formulir'],
  [`${'a'.repeat(39)} b`, `${'a'.repeat(39)}-`],
])('"%s" is saved as %s', (title, slug) => expect(fileSlug(title)).toBe(slug));
