/*
 * Checks invite links from both ends. The first tests feed pasted text to `parseInvite` and pick
 * an error text by code before status; the last one draws a link with `qrPath`, paints the path
 * into pixels and has a separate decoder read it back.
 */
import jsQR from 'jsqr';
import { expect, test } from 'vitest';
import { inviteErrorText, inviteLink, parseInvite } from './inviteLinks';
import { qrPath } from './qrPath';

/**
 * 40 characters long. One character less is refused below, as are 101, while 100 pass.
 */
const TOKEN = 'aZ0_-'.repeat(8);
const LINK = `https://chat.example/#/join/${TOKEN}`;

test.each([
  [` ${TOKEN}\n`, TOKEN],
  ['a'.repeat(100), 'a'.repeat(100)],
  [`quelmor://join/${TOKEN}`, TOKEN],
  [`Join us:\n${LINK}/ `, TOKEN],
  [inviteLink('https://chat.example///', TOKEN), TOKEN],
  [TOKEN.slice(1), null],
  ['a'.repeat(101), null],
  [`quelmor://join/${'a'.repeat(101)}`, null],
  [`${LINK}//`, null],
  [`${LINK}?from=me`, null],
  [`${LINK} please`, null],
  [`https://chat.example/join/${TOKEN}`, null],
])('the token of %j', (text, token) => expect(parseInvite(text)).toBe(token));

test('a known code wins over the rate limit', () => {
  expect(inviteErrorText({ status: 429, code: 'blocked' })).toMatch(/^You blocked/);
  expect(inviteErrorText({ status: 429 })).toMatch(/^Too many tries/);
  expect(inviteErrorText(new TypeError('offline'))).toMatch(/^That did not work/);
});

test.each([LINK, inviteLink(`https://${'long.'.repeat(30)}example`, 'x'.repeat(100))])(
  'a decoder reads the drawn path back',
  (link) => {
    // Pixels per module, so a run at x 4 with width 7 covers pixels 16 to 43.
    const SCALE = 4;
    const { size, path } = qrPath(link);
    const side = size * SCALE;
    const pixels = new Uint8ClampedArray(side * side * 4).fill(255);
    // `\3` demands that the way back is as long as the way out.
    for (const run of path.matchAll(/M(\d+) (\d+)h(\d+)v1h-\3z/g)) {
      const [x, y, width] = run.slice(1).map((value) => Number(value) * SCALE) as [
        number,
        number,
        number,
      ];
      for (let line = y; line < y + SCALE; line++) {
        pixels.fill(0, (line * side + x) * 4, (line * side + x + width) * 4);
      }
    }
    // The top row of the corner pattern: seven dark modules, moved in by the quiet zone of 4.
    expect(path).toMatch(/^M4 4h7v1h-7z/);
    expect(jsQR(pixels, side, side)?.data).toBe(link);
  },
);
