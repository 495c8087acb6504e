/** Checks the screens that a journey passes with axe-core, and takes screenshots on request. */
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { expect, type Page } from '@playwright/test';
import type Axe from 'axe-core';
import { walkScreen } from './walk/walkScreen';

const AXE_SCRIPT = createRequire(import.meta.url).resolve('axe-core/axe.min.js');

/**
 * This rule wants a label to contain the control's whole visible text. Our rows and tabs have
 * labels made for speech instead: no avatar initials, and "2 unread" in place of a bare "2".
 */
const ALWAYS_SKIPPED = ['label-content-name-mismatch'];
const RETRY_PAUSES_MS = [300, 1000, 3000];

export interface ScreenOptions {
  /** Ids of axe-core rules that don't apply to this screen. Say why where you pass them. */
  skipRules?: string[];
}

/** Saves `NAME.png` in the folder that `E2E_SHOTS` names, and does nothing without that variable. */
export async function screenshot(page: Page, name: string): Promise<void> {
  const folder = process.env.E2E_SHOTS;
  if (folder) await page.screenshot({ path: join(folder, `${name}.png`), animations: 'disabled' });
}

/** A sheet that is still fading in has too little contrast. Spinners never end, and don't count. */
const untilAnimationsEnd = (page: Page) =>
  page.waitForFunction(() =>
    document
      .getAnimations()
      .every(
        ({ playState, effect }) =>
          playState !== 'running' || effect?.getTiming().iterations === Number.POSITIVE_INFINITY,
      ),
  );

async function violations(page: Page, skipRules: string[]): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.addScriptTag({ path: AXE_SCRIPT });
  await untilAnimationsEnd(page);
  return page.evaluate(async (skipped) => {
    const { axe } = window as unknown as { axe: typeof Axe };
    const rules = Object.fromEntries(skipped.map((id) => [id, { enabled: false }]));
    const found = await axe.run({ rules, iframes: false, resultTypes: ['violations'] });
    return found.violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => {
        const element = html.replace(/ (class|style)="[^"]*"/g, '').slice(0, 200);
        return `${id}: ${element} ${failureSummary?.replace(/\s+/g, ' ')}`;
      }),
    );
  }, skipRules);
}

/**
 * Fails the journey, at its end, if axe-core finds a fault on the current screen. Also takes the
 * screenshot. The check is retried, because the screen can change while axe-core reads it.
 * Under `npm run walk` it measures the screen's layout instead.
 */
export async function checkScreen(page: Page, name: string, options: ScreenOptions = {}) {
  if (process.env.E2E_WALK) return walkScreen(page, name, process.env.E2E_WALK);
  const skipped = [...ALWAYS_SKIPPED, ...(options.skipRules ?? [])];
  let found = await violations(page, skipped);
  for (const pauseMs of RETRY_PAUSES_MS) {
    if (found.length === 0) break;
    await page.waitForTimeout(pauseMs);
    found = await violations(page, skipped);
  }
  expect.soft(found, `accessibility of "${name}"`).toEqual([]);
  await screenshot(page, name);
}
