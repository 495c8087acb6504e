/** Vitest's global setup of a walk: it empties the folder first, and turns the pages into pictures. */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { chromium } from '@playwright/test';
import { launchOptions } from '../../../e2e/support/chromium';

/**
 * The path must be absolute because it goes into file URLs. The variable is set whenever this
 * setup runs, as the Vitest config adds it only then.
 */
const FOLDER = resolve(process.env.PHONE_WALK!);
const PAGES_AT_ONCE = 4;

export function setup() {
  rmSync(FOLDER, { recursive: true, force: true });
}

/**
 * The `seen` folder only marks which screens were already walked, so it goes first. The main
 * folder does not exist if no screen was walked.
 */
export async function teardown() {
  rmSync(`${FOLDER}/seen`, { recursive: true, force: true });
  const screens = existsSync(FOLDER)
    ? readdirSync(FOLDER).filter((name) => /\.html$/.test(name))
    : [];
  const browser = await chromium.launch(launchOptions);
  // All page loops share this one iterator, so each takes the next name that is left and no screen
  // is pictured twice. Looping over the array itself would give every page all the names.
  const pages = screens.values();
  async function takeNext() {
    const page = await browser.newPage({ viewport: { width: 2264, height: 800 } });
    for (const name of pages) {
      await page.goto(`file://${FOLDER}/${name}`);
      await page.screenshot({ path: `${FOLDER}/${name.replace('.html', '.png')}`, fullPage: true });
    }
  }
  await Promise.all(Array.from({ length: PAGES_AT_ONCE }, takeNext));
  await browser.close();
  const list = `${FOLDER}/faults.tsv`;
  // Each row ends with a line break, so splitting gives one part too many: two rows make three
  // parts.
  const faults = existsSync(list) ? readFileSync(list, 'utf8').split('\n').length - 1 : 0;
  console.log(
    `${screens.length} screens are pictured in ${FOLDER}; faults.tsv lists ${faults} faults.`,
  );
}
