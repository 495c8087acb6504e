/**
 * `npm run walk`: shows each screen that a journey checks in other sizes, themes and languages. It
 * saves a picture of each, and lists the cut texts in `cut.tsv`, for a person to judge.
 */
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { cutTexts } from './cutTexts';
import { translatePage } from './translatePage';

const VARIANTS = [
  { width: 360, height: 740, theme: 'light', language: 'en', fontScale: 1 },
  { width: 320, height: 640, theme: 'dark', language: 'id', fontScale: 1 },
  { width: 320, height: 640, theme: 'light', language: 'id', fontScale: 2 },
  { width: 360, height: 740, theme: 'dark', language: 'en', fontScale: 2 },
  { width: 1100, height: 740, theme: 'dark', language: 'en', fontScale: 1 },
] as const;

/** Layout that is measured in JavaScript needs a few frames to follow. */
const SETTLE_MS = 350;

const setFontScale = (page: Page, detail: number) =>
  page.evaluate((detail) => dispatchEvent(new CustomEvent('fontscale', { detail })), detail);

export async function walkScreen(page: Page, name: string, folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true });
  const viewport = page.viewportSize()!;
  const wasDark = await page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches);
  for (const { width, height, theme, language, fontScale } of VARIANTS) {
    const variant = `${width}-${theme}-${language}-${fontScale * 100}`;
    await page.setViewportSize({ width, height });
    await page.emulateMedia({ colorScheme: theme });
    await setFontScale(page, fontScale);
    await page.waitForTimeout(SETTLE_MS);
    const backToEnglish = language === 'id' ? await translatePage(page) : undefined;
    const rows = (await page.evaluate(cutTexts)).map((cut) => `${name}\t${variant}\t${cut}\n`);
    appendFileSync(join(folder, 'cut.tsv'), rows.join(''));
    await page.screenshot({ path: join(folder, `${name}.${variant}.png`), animations: 'disabled' });
    await backToEnglish?.();
  }
  await page.setViewportSize(viewport);
  await page.emulateMedia({ colorScheme: wasDark ? 'dark' : 'light' });
  await page.waitForTimeout(SETTLE_MS);
}
