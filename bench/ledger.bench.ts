/** Opening the transactions of a large cash book in the built app, once its log is replayed. */
import { type Browser, chromium, type Page } from '@playwright/test';
import { todayYmd } from '#/spaces/core/values/dates';
import { createService } from '#server/handler';
import { signIn as signInClient } from '#server/testClient';
import { cashBookOps, seedSpace } from '#test/spaceSeed';
import { launchOptions } from '../e2e/support/chromium';
import { ANI, BUDI } from '../e2e/support/people';
import { buildApp, serveBuild } from '../e2e/support/site';
import { openSpace } from '../e2e/support/spaceSteps';
import { signIn } from '../e2e/support/steps';
import { type Bench, ratioOfFigures } from './measure';

const OUT = 'dist/bench-ledger';
const WINDOW = { viewport: { width: 360, height: 740 }, locale: 'en-US' };
/** Long enough for the list to render all the rows that it wants to. */
const CALM_MS = 700;
/** A few screens of rows. */
const MAX_ROWS = 80;
const LOAD_TIMEOUT_MS = 180_000;

const service = createService();
let stop = async () => {};

/** Shows the year, which holds every entry: the hardest case for the list. */
async function openBook(browser: Browser, address: string, owner: typeof ANI, entries: number) {
  const ops = cashBookOps(entries, `${todayYmd().slice(0, 4)}-12-31`);
  await seedSpace(await signInClient(service, owner), { type: 'ledger', title: 'Book', ops });
  const page = await (await browser.newContext(WINDOW)).newPage();
  await page.goto(address);
  await signIn(page, owner);
  await openSpace(page, 'Book');
  await page.getByRole('radio', { name: 'Year' }).click({ timeout: LOAD_TIMEOUT_MS });
  const count = new RegExp(`^${entries.toLocaleString('en').replace(',', ',?')} transactions$`);
  await page.getByText(count).waitFor({ timeout: LOAD_TIMEOUT_MS });
  return page;
}

/** From the tap on the tab to its first rows on the screen. */
async function openedTab(page: Page): Promise<number> {
  await page.getByRole('tab', { name: 'Debts' }).click();
  const elapsed = await page.getByRole('tab', { name: 'Transactions' }).evaluate(async (tab) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    await nextFrame();
    const start = performance.now();
    (tab as HTMLElement).click();
    while (!document.querySelector('[aria-label^="Entry "]')) await nextFrame();
    await nextFrame();
    return performance.now() - start;
  });
  await page.waitForTimeout(CALM_MS);
  const rows = await page.locator('[aria-label^="Entry "]').count();
  if (rows > MAX_ROWS) throw new Error(`${rows} rows were rendered`);
  return elapsed;
}

async function openingRatio() {
  buildApp(OUT);
  const site = await serveBuild(OUT, service);
  const browser = await chromium.launch(launchOptions);
  stop = async () => {
    await browser.close();
    await site.close();
  };
  const large = await openBook(browser, site.address, ANI, 10_000);
  const small = await openBook(browser, site.address, BUDI, 500);
  return ratioOfFigures(
    () => openedTab(large),
    () => openedTab(small),
    9,
  );
}

export const benches: Bench[] = [
  {
    name: 'opening the transactions of a cash book with 10,000 entries against 500',
    limit: 3,
    ratio: openingRatio,
  },
];

export async function close() {
  await stop();
  service.close();
}
