/**
 * What the user waits for, in the built app: the chat list after opening, a conversation after a
 * tap, and scrolling.
 */
import { expect, type Page } from '@playwright/test';
import { bubble, composer } from '../e2e/support/steps';
import { longText } from './longTexts';
import { type Bench, ratioOfFigures } from './measure';
import { countRowRenders, rowsRenderedBy } from './rowRenders';
import { LENGTHS, storedApp } from './storedApp';

const NEW_ID = `m${'1'.repeat(24)}`;
const NO_CHATS = 'No conversations yet';
/** Long enough for the first sync pass to end, so that it is not part of the measurement. */
const CALM_MS = 700;
const SCROLL_STEPS = 240;
/** Of the 1,000 rows. A list that scrolls past blank space would be cheap, and worthless. */
const MIN_ROWS_SEEN = 900;

/** When the text appeared, in milliseconds since the page was opened. */
const drawnAt = (page: Page, text: string) =>
  page.evaluate(async (wanted) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    while (!document.body?.textContent.includes(wanted)) await nextFrame();
    await nextFrame();
    return performance.now();
  }, text);

async function opened(page: Page, text: string): Promise<number> {
  await page.reload({ waitUntil: 'commit' });
  return drawnAt(page, text);
}

type Name = keyof typeof LENGTHS;
const chatButton = (page: Page, name: Name) =>
  page.getByRole('button', { name: new RegExp(`^${name}\\b`) });

/** From the tap to a screen full of messages, on the first visit since the page was opened. */
async function openedChat(page: Page, name: Name): Promise<number> {
  await opened(page, name);
  await page.waitForTimeout(CALM_MS);
  const button = await chatButton(page, name).elementHandle();
  const start = await button!.evaluate((element) => {
    (element as HTMLElement).click();
    return performance.now();
  });
  return (await drawnAt(page, longText(LENGTHS[name] - 8))) - start;
}

/** The newest message quotes the first one, and tapping the quote loads everything in between. */
async function loadAll(page: Page) {
  await opened(page, 'Loaded');
  await chatButton(page, 'Loaded').click();
  await page.getByRole('button', { name: 'Reply to a message that is not on this device' }).click();
  await bubble(page, longText(1)).first().waitFor();
  // Rows that pass under a mouse cost more; a phone has none.
  await page.mouse.move(0, 0);
}

/** The list of messages, moved to its oldest row. The chat list behind it scrolls too. */
const listAtOldestRow = (page: Page) =>
  page.evaluateHandle(async () => {
    const firstBubble = document.querySelector('[role=group]');
    const list = [...document.querySelectorAll('div')].findLast(
      (element) =>
        (!firstBubble || element.contains(firstBubble)) &&
        /auto|scroll/.test(getComputedStyle(element).overflowY),
    )!;
    const pause = () => new Promise((resolve) => setTimeout(resolve, 300));
    // A virtualized list only learns its full height while it is scrolled.
    for (let height = 0; height < list.scrollHeight; await pause()) {
      height = list.scrollHeight;
      list.scrollTop = height;
    }
    return list;
  });

/** Main-thread milliseconds for scrolling from the oldest row to the newest. */
async function scrollingCost(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busyMs = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const list = await listAtOldestRow(page);
  const before = await busyMs();
  const rowsSeen = await list.evaluate(async (element, steps) => {
    const seen = new Set<string>();
    const far = element.scrollTop;
    const isBlank = () => {
      const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
      const rows = [...element.firstElementChild!.children];
      return !rows.find((row) => row.contains(middle))?.textContent;
    };
    for (let step = 1; step <= steps; step++) {
      element.scrollTop = far * (1 - step / steps);
      // Wait for the rows, so that a list can't look cheap by falling behind.
      let frames = 0;
      do await new Promise(requestAnimationFrame);
      while (isBlank() && ++frames < 60);
      for (const row of element.textContent.match(/Message \d+\./g) ?? []) seen.add(row);
    }
    return seen.size;
  }, SCROLL_STEPS);
  const cost = (await busyMs()) - before;
  await devTools.detach();
  if (rowsSeen < MIN_ROWS_SEEN) throw new Error(`only ${rowsSeen} rows were rendered`);
  return cost;
}

async function scrolling() {
  const { full, browser, address } = await storedApp();
  const texts = await (await browser.newContext({ viewport: full.viewportSize() })).newPage();
  await texts.goto(`${address}bench/plainTexts.html`);
  await loadAll(full);
  return ratioOfFigures(
    () => scrollingCost(full),
    () => scrollingCost(texts),
    5,
  );
}

/** The conversation of 1,000 messages, all loaded, at its newest end, with the render counter on. */
async function openCounted() {
  const { full: page, service } = await storedApp();
  await countRowRenders(page);
  await loadAll(page);
  await page.getByRole('button', { name: 'Scroll to latest message' }).click();
  await expect(page.getByRole('group').first()).toBeInViewport({ timeout: 30_000 });
  const idOf = (name: string) =>
    [...service.state.accounts.values()].find((one) => one.name === name)!.id;
  const act = (body: object) =>
    service.control('/person', { id: idOf('Loaded'), to: idOf('Ani'), ...body });
  return { page, act };
}

type Counted = Awaited<ReturnType<typeof openCounted>>;
let counted: Promise<Counted> | undefined;

/** These come last, because the counter slows the page down. */
const rowBench = (
  name: string,
  limit: number,
  count: (app: Counted) => Promise<number>,
): Bench => ({
  name: `rows rendered by ${name}, with 1,000 messages loaded`,
  limit,
  async ratio() {
    counted ??= openCounted();
    const measured = await count(await counted);
    if (limit > 0 && measured === 0) throw new Error('the counter saw no row render');
    return { measured, baseline: 1, unit: 'rows' };
  },
});

export const benches: Bench[] = [
  {
    name: 'opening the page with 1,000 stored chats against an empty list',
    limit: 1.5,
    async ratio() {
      const { full, empty } = await storedApp();
      return ratioOfFigures(
        () => opened(full, 'Long'),
        () => opened(empty, NO_CHATS),
        15,
      );
    },
  },
  {
    name: 'opening a conversation of 10,000 messages against one of 100',
    limit: 1.5,
    async ratio() {
      const { full } = await storedApp();
      return ratioOfFigures(
        () => openedChat(full, 'Long'),
        () => openedChat(full, 'Short'),
        9,
      );
    },
  },
  {
    name: 'main-thread time for scrolling 1,000 messages against as many plain texts',
    // A bubble also has a time, a status, gestures and formatted text.
    limit: 3,
    ratio: scrolling,
  },
  rowBench('typing', 0, ({ page }) =>
    rowsRenderedBy(page, () => composer(page).pressSequentially('Hello there')),
  ),
  rowBench('a new message', 3, ({ page, act }) =>
    rowsRenderedBy(page, async () => {
      await act({ do: 'say', messageId: NEW_ID, text: 'One more' });
      await bubble(page, 'One more').waitFor();
    }),
  ),
  rowBench('a reaction', 3, ({ page, act }) =>
    rowsRenderedBy(page, async () => {
      await act({ do: 'react', message: NEW_ID, emoji: '👍' });
      await page.getByRole('button', { name: /^Reaction/ }).waitFor();
    }),
  ),
];

export const close = async () => (await storedApp()).close();
