/** Keeps the start small: screens that the chat list doesn't need must load on first use. */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { createService } from '#server/handler';
import { launchOptions } from '../e2e/support/chromium';
import { ANI } from '../e2e/support/people';
import { buildApp, serveBuild } from '../e2e/support/site';
import { signUp } from '../e2e/support/steps';
import type { Bench } from './measure';

const BUILD = 'dist/start';
const BUDGET_KB = 1900;

/** The sizes of all scripts that the browser requests until the chat list shows. */
async function scriptKbAtStart(): Promise<number> {
  buildApp(BUILD);
  const service = createService();
  const site = await serveBuild(BUILD, service);
  const browser = await chromium.launch(launchOptions);
  try {
    const page = await browser.newPage({ locale: 'en-US' });
    const paths = new Set<string>();
    page.on('request', (request) => paths.add(new URL(request.url()).pathname));
    await page.goto(site.address);
    await signUp(page, ANI);
    const scripts = [...paths].filter((path) => /\.m?js$/.test(path));
    return scripts.reduce((sum, path) => sum + statSync(join(BUILD, path)).size, 0) / 1000;
  } finally {
    await browser.close();
    service.close();
    await site.close();
  }
}

export const benches: Bench[] = [
  {
    name: 'script loaded before the chat list shows, against its budget',
    limit: 1,
    ratio: async () => ({ measured: await scriptKbAtStart(), baseline: BUDGET_KB, unit: 'kB' }),
  },
];
