/*
 * Renders two struck-out icons into one piece of static markup, collects the clip path ids it
 * defines, and checks that they differ and are referenced in the same order.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Icon } from './Icon';

test('each struck-out icon is clipped by its own clip path', () => {
  const icons = renderToStaticMarkup(
    <>
      <Icon name="bellOff" />
      <Icon name="eyeOff" />
    </>,
  );
  const found = (pattern: RegExp) => [...icons.matchAll(pattern)].map(([, id]) => id);
  const defined = found(/<clipPath id="([^"]+)"/g);
  // The Set drops duplicates, so a shared id would give a size of 1.
  expect(new Set(defined).size).toBe(2);
  expect(found(/url\(#([^)]+)\)/g)).toEqual(defined);
});
