/*
 * Checks that a long conversation keeps its place while messages arrive and pages load. Its rows
 * differ in height, so positions cannot be worked out beforehand and shift as rows are measured.
 * `settled` therefore comes before positions are compared, since reading a box does not retry. The
 * first test reads far up while news comes in; the second holds back a request until the list has
 * been scrolled.
 */
import type { Page } from '@playwright/test';
import { deferred } from '#test/deferred';
import { expect, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { bubble, button, chatRow, openChat } from './support/steps';

const LENGTH = 1000;
/** The widest window is 21 screens, and no row is lower than 35 pixels. */
const MAX_MOUNTED = 450;

/** Rows of very different heights, so that no estimate is right. */
const textOf = (n: number) => `Line ${n}.${'\nMore'.repeat(n < 500 ? n % 9 : n % 3)}`;

/** Counts the rows that are mounted from now on. */
const watchMounts = (page: Page) =>
  page.evaluateHandle(() => {
    const rows = () => [...document.querySelectorAll('[data-message-row]')];
    // Holds the elements themselves: a row that is removed still counts, and one built anew counts
    // again. The result is the number of mounts, not of rows present.
    const seen = new Set(rows());
    const before = seen.size;
    new MutationObserver(() => {
      for (const row of rows()) seen.add(row);
    }).observe(document.body, { childList: true, subtree: true });
    // The function stays in the page, and the test calls it through the handle whenever it wants
    // the count.
    return () => seen.size - before;
  });

/** Waits until the list has neither scrolled nor changed its rows for a second. */
const settled = (page: Page) =>
  page.evaluate(async () => {
    const look = () => {
      const rows = document.querySelectorAll('[data-message-row]');
      return `${rows.length} ${rows[0]?.getBoundingClientRect().y}`;
    };
    // No result of `look` is an empty string, so at least one full second passes before two looks
    // can agree.
    for (let before = ''; before !== look(); ) {
      before = look();
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
  });

test('far up in a long conversation, news neither moves the list nor mounts its rows', async ({
  server,
  openApp,
}) => {
  test.slow();
  const [ani, budi] = await server.seed(ANI, BUDI);
  const act = (body: object) => server.control('/person', { id: budi.id, to: ani.id, ...body });
  // Kept for its id, as the last message replies to it. The loop stops at 999, and that reply is
  // number 1000.
  const first = await server.say(budi, ani, textOf(1));
  for (let n = 2; n < LENGTH; n++) await server.say(budi, ani, textOf(n));
  await act({ do: 'say', text: 'The last', replyTo: first.id });
  await server.control('/person', { id: ani.id, do: 'read', to: budi.id });
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await button(page, 'Reply to a message that is not on this device').click();
  await expect(bubble(page, /^Line 1\./)).toBeInViewport({ timeout: 60_000 });

  await button(page, 'Conversation menu').click();
  await button(page, 'Search in this conversation').click();
  async function find(n: number) {
    await page.getByPlaceholder('Search this conversation').fill(`Line ${n}.`);
    const found = bubble(page, `Line ${n}.`);
    await expect(found).toBeInViewport();
    await settled(page);
    await expect(found).toBeInViewport({ ratio: 1 });
    return found;
  }
  const reading = await find(900);
  const { y } = (await reading.boundingBox())!;

  const mounts = await watchMounts(page);
  const { id: message } = await server.say(budi, ani, 'One more');
  await expect(bubble(page, 'One more')).toBeAttached();
  await act({ do: 'react', message, emoji: '👍' });
  await expect(button(page, /^Reaction/)).toBeAttached();
  await settled(page);
  // Leaves room for the new message and its reaction, but not for rebuilding the rows on screen.
  expect(await mounts.evaluate((count) => count())).toBeLessThanOrEqual(3);
  expect(Math.abs((await reading.boundingBox())!.y - y)).toBeLessThan(2);

  // A row that was measured before the new message, and one that never was.
  await find(870);
  await find(300);
  expect(await page.locator('[data-message-row]').count()).toBeLessThan(MAX_MOUNTED);
});

test('whoever scrolls up before the first page has come is not carried to the oldest message', async ({
  server,
  openApp,
}) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  await server.say(citra, ani, 'Hello');
  for (let n = 1; n <= 200; n++) await server.say(budi, ani, `Old ${n}`);
  await server.control('/person', { id: ani.id, do: 'read', to: budi.id });
  const page = await openApp(ani);
  for (const name of ['Budi', 'Citra']) {
    await openChat(page, name);
    await expect(bubble(page, /Hello|Old 150/)).toBeAttached();
    await button(page, /^Back/).click();
  }
  for (let n = 1; n <= 30; n++) await server.say(budi, ani, `New ${n}`);
  await expect(chatRow(page, 'Budi')).toHaveAccessibleName(/30 unread/);
  const scrolled = deferred();
  // Holds the request back until the wheel has turned, so the answer is sure to arrive after the
  // scroll.
  await page.route(/\/messages\?before=0/, (route) =>
    scrolled.promise.then(() => route.continue()),
  );
  await openChat(page, 'Budi');
  await bubble(page, 'New 30').hover();
  await page.mouse.wheel(0, -5000);
  await expect(bubble(page, 'Old 170')).toBeInViewport();
  scrolled.resolve();
  await expect(bubble(page, 'New 29')).toBeAttached();
  await settled(page);
  // The list must rest where the old messages end, not at Old 1.
  await expect(bubble(page, 'Old 200')).toBeInViewport();
});
