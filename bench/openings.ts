/** How long the app's page and its conversations take to open, beside a page of plain texts. */
import type { Page } from '@playwright/test';
import { longText } from './longTexts';
import { medianOf, type Ratio } from './measure';
import { LENGTHS, storedApp } from './storedApp';

/** Long enough for the first sync pass to end, so that it is not part of the measurement. */
const CALM_MS = 700;
const ROUNDS = 15;
const TIMER_FACTOR = 10;

/** When the text appeared, in milliseconds since the page was opened. */
const drawnAt = (page: Page, text: string) =>
  page.evaluate(async (wanted) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    while (!document.body?.textContent.includes(wanted)) await nextFrame();
    await nextFrame();
    return performance.now();
  }, text);

export async function opened(page: Page, text: string): Promise<number> {
  await page.reload({ waitUntil: 'commit' });
  return drawnAt(page, text);
}

/** From the tap on the button until the text shows. */
async function tapped(page: Page, name: RegExp, text: string): Promise<number> {
  const button = await page.getByRole('button', { name }).elementHandle();
  const start = await button!.evaluate((element) => {
    (element as HTMLElement).click();
    return performance.now();
  });
  return (await drawnAt(page, text)) - start;
}

type Name = keyof typeof LENGTHS;
export const chatName = (name: Name) => new RegExp(`^${name}\\b`);

/** From the tap to a screen full of messages. */
const tappedChat = (page: Page, name: Name) =>
  tapped(page, chatName(name), longText(LENGTHS[name] - 8));

/** The same, on the first visit since the page was opened. */
export async function openedChat(page: Page, name: Name): Promise<number> {
  await opened(page, name);
  await page.waitForTimeout(CALM_MS);
  return tappedChat(page, name);
}

/** Reads the main thread's CPU time since the page was opened, in milliseconds. */
export async function mainThreadClock(page: Page): Promise<() => Promise<number>> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
}

/** `atOnce` of its texts are rendered before any are scrolled into view. */
export async function openPlainTexts(atOnce: number): Promise<Page> {
  const { full, browser, address } = await storedApp();
  const page = await (await browser.newContext({ viewport: full.viewportSize() })).newPage();
  await page.goto(`${address}bench/plainTexts.html?atOnce=${atOnce}`);
  return page;
}

/** Milliseconds. `busy` is the main thread's CPU time, which other processes hardly change. */
interface Opening {
  elapsed: number;
  busy: number;
}

interface Round {
  app: Opening;
  plain: Opening;
}

async function openingsOf(page: Page) {
  const clock = await mainThreadClock(page);
  return {
    async page(text: string): Promise<Opening> {
      return { elapsed: await opened(page, text), busy: await clock() };
    },
    async tap(tap: () => Promise<number>): Promise<Opening> {
      const before = await clock();
      return { elapsed: await tap(), busy: (await clock()) - before };
    },
  };
}

/** Makes what waits for a timer show, even on a busy machine. Returns the undo. */
async function slowTimers(page: Page): Promise<() => Promise<void>> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Page.enable');
  await devTools.send('Page.addScriptToEvaluateOnNewDocument', {
    source: `{
      const { setTimeout: start } = window;
      window.setTimeout = (run, ms = 0, ...rest) => start(run, ${TIMER_FACTOR} * ms, ...rest);
    }`,
  });
  return () => devTools.detach();
}

/** Every round opens the page and a conversation in it, each beside its plain counterpart. */
async function measureOpenings() {
  const { full } = await storedApp();
  const texts = await openPlainTexts(1000);
  const restoreTimers = await slowTimers(full);
  const [app, plain] = [await openingsOf(full), await openingsOf(texts)];
  const lastText = longText(1);
  const rounds: Record<'page' | 'chat', Round[]> = { page: [], chat: [] };
  for (let round = 0; round < ROUNDS; round++) {
    rounds.page.push({ app: await app.page('Short'), plain: await plain.page(lastText) });
    await full.waitForTimeout(CALM_MS);
    await texts.getByRole('button').click();
    rounds.chat.push({
      app: await app.tap(() => tappedChat(full, 'Short')),
      plain: await plain.tap(() => tapped(texts, /Plain/, lastText)),
    });
  }
  await restoreTimers();
  await texts.close();
  return rounds;
}

let measuring: ReturnType<typeof measureOpenings> | undefined;

/** The app's page against the plain one, or a conversation against the plain list. */
export async function againstPlain(what: 'page' | 'chat', by: keyof Opening): Promise<Ratio> {
  measuring ??= measureOpenings();
  const rounds = (await measuring)[what];
  return medianOf(
    rounds.map(({ app, plain }) => ({ measured: app[by], baseline: plain[by], unit: 'ms' })),
  );
}
