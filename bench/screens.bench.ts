/**
 * What the user waits for, in the built app: the chat list after opening, a conversation after a
 * tap, and scrolling.
 */
import { expect, type Page } from '@playwright/test';
import { addChecklistItem, createTask, updateNote } from '#/spaces/core/ops/builders';
import type { Service } from '#server/handler';
import { signIn } from '#server/testClient';
import { seedSpace } from '#test/spaceSeed';
import { BUDI } from '../e2e/support/people';
import { openSpace } from '../e2e/support/spaceSteps';
import { bubble, composer } from '../e2e/support/steps';
import { longText } from './longTexts';
import { type Bench, ratioOfFigures } from './measure';
import {
  againstPlain,
  chatName,
  mainThreadClock,
  opened,
  openedChat,
  openPlainTexts,
} from './openings';
import { countRowRenders, rowsRenderedBy } from './rowRenders';
import { storedApp } from './storedApp';

const NEW_ID = `m${'1'.repeat(24)}`;
const NO_CHATS = 'No conversations yet';
const SCROLL_STEPS = 240;
/** Of the 1,000 rows. A list that scrolls past blank space would be cheap, and worthless. */
const MIN_ROWS_SEEN = 900;

/** The newest message quotes the first one, and tapping the quote loads everything in between. */
async function loadAll(page: Page) {
  await opened(page, 'Loaded');
  await page.getByRole('button', { name: chatName('Loaded') }).click();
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
  const busyMs = await mainThreadClock(page);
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
  if (rowsSeen < MIN_ROWS_SEEN) throw new Error(`only ${rowsSeen} rows were rendered`);
  return cost;
}

async function scrolling() {
  const { full } = await storedApp();
  const texts = await openPlainTexts(10);
  await loadAll(full);
  return ratioOfFigures(
    () => scrollingCost(full),
    () => scrollingCost(texts),
    5,
  );
}

const idOf = ({ state }: Service, name: string) =>
  [...state.accounts.values()].find((account) => account.name === name)!.id;

/** The conversation of 1,000 messages, all loaded, at its newest end, with the render counter on. */
async function openCounted() {
  const { full: page, service } = await storedApp();
  await countRowRenders(page);
  await loadAll(page);
  await page.getByRole('button', { name: 'Scroll to latest message' }).click();
  await expect(page.getByRole('group').first()).toBeInViewport({ timeout: 30_000 });
  const act = (body: object) =>
    service.control('/person', { id: idOf(service, 'Loaded'), to: idOf(service, 'Ani'), ...body });
  return { page, act };
}

type Counted = Awaited<ReturnType<typeof openCounted>>;
let counted: Promise<Counted> | undefined;

/** These come last, because the counter slows the page down. */
const rowBench = (name: string, limit: number, count: () => Promise<number>): Bench => ({
  name: `rows rendered by ${name}`,
  limit,
  async ratio() {
    const measured = await count();
    if (limit > 0 && measured === 0) throw new Error('the counter saw no row render');
    return { measured, baseline: 1, unit: 'rows' };
  },
});

const messageBench = (name: string, limit: number, count: (app: Counted) => Promise<number>) =>
  rowBench(`${name}, with 1,000 messages loaded`, limit, async () => {
    counted ??= openCounted();
    return count(await counted);
  });

/** A space with 40 tasks and a note of 40 lines, on the page without chats. */
async function openCountedSpace() {
  const { empty: page, service } = await storedApp();
  const texts = Array.from({ length: 40 }, (_, at) => `Entry ${at + 1}`);
  const ops = [
    updateNote('note-packing', { title: 'Packing' }),
    ...texts.map((text, at) => addChecklistItem('note-packing', text, at)),
    ...texts.map((title) => createTask({ title })),
  ];
  const members = { [idOf(service, BUDI.name)]: 'editor' } as const;
  await seedSpace(await signIn(service), { type: 'notes', title: 'Trip', members, ops });
  await countRowRenders(page);
  await page.reload();
  await openSpace(page, 'Trip');
  return page;
}

let countedSpace: Promise<Page> | undefined;

async function tickTask() {
  countedSpace ??= openCountedSpace();
  const page = await countedSpace;
  await page.getByRole('tab', { name: /^Tasks/ }).click();
  const task = page.getByRole('checkbox', { name: 'Entry 3', exact: true });
  return rowsRenderedBy(page, () => task.click());
}

async function typeInLine() {
  countedSpace ??= openCountedSpace();
  const page = await countedSpace;
  await page.getByRole('tab', { name: /^Notes/ }).click();
  await page.getByRole('button', { name: /^Packing/ }).click();
  const line = page.getByRole('textbox', { name: 'Text of the item' }).nth(2);
  await line.click();
  return rowsRenderedBy(page, () => line.pressSequentially('Hello there'));
}

export const benches: Bench[] = [
  {
    name: 'opening the page against a page of plain texts',
    limit: 2.5,
    ratio: () => againstPlain('page', 'elapsed'),
  },
  {
    name: 'main-thread time for opening the page against the same',
    limit: 2.8,
    ratio: () => againstPlain('page', 'busy'),
  },
  {
    name: 'opening a conversation against a list of plain texts',
    limit: 1.3,
    ratio: () => againstPlain('chat', 'elapsed'),
  },
  {
    name: 'main-thread time for opening a conversation against the same',
    limit: 1.1,
    ratio: () => againstPlain('chat', 'busy'),
  },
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
  messageBench('typing', 0, ({ page }) =>
    rowsRenderedBy(page, () => composer(page).pressSequentially('Hello there')),
  ),
  messageBench('a new message', 2, ({ page, act }) =>
    rowsRenderedBy(page, async () => {
      await act({ do: 'say', messageId: NEW_ID, text: 'One more' });
      await bubble(page, 'One more').waitFor();
    }),
  ),
  messageBench('a reaction', 3, ({ page, act }) =>
    rowsRenderedBy(page, async () => {
      await act({ do: 'react', message: NEW_ID, emoji: '👍' });
      await page.getByRole('button', { name: /^Reaction/ }).waitFor();
    }),
  ),
  rowBench('ticking one of 40 tasks', 1, tickTask),
  rowBench('typing in one of 40 checklist lines', 1, typeInLine),
];

export const close = async () => (await storedApp()).close();
