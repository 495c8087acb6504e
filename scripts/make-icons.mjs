// Draws the app's icons from the brand mark: `node scripts/make-icons.mjs` after changing the mark.
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { runnerImport } from 'vite';

const SIZE = 1024;
const assets = new URL('../assets/', import.meta.url);
/**
 * The mark is a TypeScript module, so Vite transforms and runs it instead of a plain import.
 */
const { module } = await runnerImport(
  fileURLToPath(new URL('../src/ui/pictures/mark.ts', import.meta.url)),
);
const { mark } = module;

/**
 * Everything but `stops` becomes an attribute as it stands. With `userSpaceOnUse`, the coordinates
 * are in the mark's own units and follow the scale of the group that uses them.
 */
const gradient = (id, { stops, ...line }) =>
  `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" ${Object.entries(line)
    .map(([name, value]) => `${name}="${value}"`)
    .join(' ')}>${stops
    .map(({ offset, color }) => `<stop offset="${offset}" stop-color="${color}"/>`)
    .join('')}</linearGradient>`;

/** Centres the mark in a square, scaled to `share` of its width. */
function drawing({ share, white, background = '' }) {
  const { x, y, w, h } = mark.viewBox;
  // Only the width decides the scale; the height follows from the mark's proportions.
  const scale = (SIZE * share) / w;
  // Subtracting the scaled origin makes up for a view box that doesn't start at 0. With x = 10, w
  // = 100 and a share of 0.5, the scale is 5.12 and the shift 256 - 51.2 = 204.8, so the left edge
  // lands at 256.
  const place = `translate(${(SIZE - w * scale) / 2 - x * scale} ${(SIZE - h * scale) / 2 - y * scale}) scale(${scale})`;
  const shape = (d, id) => `<path d="${d}" fill="${white ? '#fff' : `url(#${id})`}"/>`;
  const defs = white
    ? ''
    : `<defs>${gradient('l', mark.gradients.left)}${gradient('r', mark.gradients.right)}${gradient('t', mark.gradients.tail)}</defs>`;
  // Later shapes cover earlier ones: the background lies lowest, then the tail, then the arms.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}">${background}${defs}<g transform="${place}">${shape(mark.tail, 't')}${shape(mark.leftArm, 'l')}${shape(mark.rightArm, 'r')}</g></svg>\n`;
}

const ground =
  '<defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#6769f6"/><stop offset="1" stop-color="#3f41cd"/></linearGradient></defs>' +
  `<rect width="${SIZE}" height="${SIZE}" fill="url(#g)"/>`;

const icon = drawing({ share: 0.56, white: true, background: ground });
writeFileSync(new URL('icon.svg', assets), icon);

/**
 * The keys become the names of the PNG files in `assets`.
 */
const pictures = {
  icon,
  // The system cuts its own shape out of this one and shows the middle two thirds.
  'adaptive-icon': drawing({ share: 0.4, white: true }),
  splash: drawing({ share: 0.9 }),
  'notification-icon': drawing({ share: 0.92, white: true }),
};

const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--disable-background-networking'],
});
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } });
for (const [name, svg] of Object.entries(pictures)) {
  // The browser's default margin would push the drawing out of a window that is exactly its size.
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${svg}`);
  const path = fileURLToPath(new URL(`${name}.png`, assets));
  // Keeps the pictures transparent around the mark. The icon stays opaque, because its own
  // background fills the square.
  await page.screenshot({ path, omitBackground: true });
}
await browser.close();
