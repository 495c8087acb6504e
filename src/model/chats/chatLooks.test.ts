/*
 * Checks that stored ids are looked up in the known lists and that a miss gives the default.
 */
import { expect, test } from 'vitest';
import { textSizeId, textSizePx, wallpaperColor, wallpaperId } from './chatLooks';

test('an unknown stored wallpaper or text size falls back to the default', () => {
  expect([wallpaperId('sky'), wallpaperId('gone'), wallpaperId(undefined)]).toEqual([
    'sky',
    'default',
    'default',
  ]);
  expect(wallpaperColor('sky', 'dark')).toBe('#0e1622');
  expect(wallpaperColor('default', 'dark')).toBeUndefined();
  // 'huge' becomes 'normal', which is 15 px.
  expect(textSizePx(textSizeId('huge'))).toBe(15);
});
