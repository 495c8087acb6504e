/**
 * What the user waits for, in the built app: the chat list after opening, a conversation after a
 * tap, and every frame of scrolling.
 */
import type { Page } from '@playwright/test';
import { longText } from './longTexts';
import { type Bench, ratioOfFigures } from './measure';
import { LENGTHS, storedApp } from './storedApp';

const NO_CHATS = 'No conversations yet';
/** Past the engine's first pass, which would be measured along. */
const CALM_MS = 700;
const SCROLL_MS = 4000;
/** Of 240 frames. So few come late on any machine, and nobody sees them. */
const UNSEEN_FRAMES = 5;

/** When the text stood on screen, in milliseconds since the page was opened. */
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

/** A tap on the newest message, an answer to the first one, loads everything in between. */
async function loadAll(page: Page) {
  await opened(page, 'Loaded');
  await chatButton(page, 'Loaded').click();
  await page.getByRole('button', { name: 'Reply to a message that is not on this device' }).click();
  await drawnAt(page, longText(1));
  // Rows that pass under a mouse cost more; a phone has none.
  await page.mouse.move(0, 0);
}

/** How many frames took over 16 ms, while 1,000 rows pass from the oldest to the newest. */
const lateFrames = (page: Page) =>
  page.evaluate(async (duration) => {
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    const list = [...document.querySelectorAll('div')].findLast(
      (element) =>
        element.scrollHeight > 2 * element.clientHeight &&
        /auto|scroll/.test(getComputedStyle(element).overflowY),
    )!;
    const pause = () => new Promise((resolve) => setTimeout(resolve, 300));
    // A list that draws only what is near learns its whole length on the way.
    for (let height = 0; height < list.scrollHeight; await pause()) {
      height = list.scrollHeight;
      list.scrollTop = height;
    }
    const far = list.scrollTop;
    const start = await nextFrame();
    let late = 0;
    for (let last = start; last < start + duration; ) {
      const now = await nextFrame();
      late += Math.round((now - last) / (1000 / 60)) - 1;
      last = now;
      list.scrollTop = far * (1 - (now - start) / duration);
    }
    return late;
  }, SCROLL_MS);

const seenLate = async (page: Page) => Math.max(UNSEEN_FRAMES, await lateFrames(page));

async function scrolling() {
  const { full, browser, address } = await storedApp();
  const texts = await (await browser.newContext({ viewport: full.viewportSize() })).newPage();
  await texts.goto(`${address}bench/plainTexts.html`);
  await loadAll(full);
  return ratioOfFigures(
    () => seenLate(full),
    () => seenLate(texts),
    5,
  );
}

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
    name: 'frames over 16 ms while scrolling 1,000 messages against as many plain texts',
    limit: 1.5,
    ratio: scrolling,
  },
];

export const close = async () => (await storedApp()).close();
