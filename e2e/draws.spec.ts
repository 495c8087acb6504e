/*
 * Runs prize draws in a shared Space, from the open list through lock, shuffle and reveal to the
 * winners. A draw is a sequence of operations in a conversation's messages, and the result is
 * worked out from that log, so two members can reach the same winners. Tests either click through
 * the steps or post finished operations with the app's own builders. Order matters throughout:
 * names come before the lock, mixes between lock and reveal, and the animation must end on a
 * result that is already fixed.
 */
import type { Page } from '@playwright/test';
import { lockDraw, newMix, revealDraw } from '#/spaces/core/draws/commitment';
import { drawResult } from '#/spaces/core/draws/winners';
import { addEntrants, addMix, createDraw } from '#/spaces/core/ops/builders';
import { postOps, seedSpace, stateOf } from '#test/spaceSeed';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, PHONE, test } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen, screenshot } from './support/screens';
import { pressAndConfirm } from './support/settingsSteps';
import { openSpace } from './support/spaceSteps';

/**
 * When several buttons have the same name, the last one in the document is taken. A regular
 * expression ignores the exact option.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string | RegExp) => button(page, name).click();
const text = (page: Page, words: string | RegExp) => page.getByText(words, { exact: true });
const radio = (page: Page, name: string) => page.getByRole('radio', { name, exact: true });
/**
 * The pattern covers the English and the Indonesian label, so it works in either language.
 */
const winnerCards = (page: Page) => page.getByRole('group', { name: /^(Winner|Pemenang) / });
/**
 * This reads the cards as they are now and gives an empty list if there are none. Callers that
 * need a complete result must wait for it first.
 */
const winners = (page: Page) =>
  winnerCards(page).evaluateAll((cards) => cards.map((card) => card.ariaLabel));
const VERIFIED = 'The result matches the lock and the list that were announced.';

async function importFile(page: Page, content: string) {
  // The wait for the file chooser begins before the press that opens it, because the event would
  // be missed otherwise.
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Import a CSV file');
  await (await chooser).setFiles({
    name: 'names.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(content),
  });
}

test('two members draw the same winners, with a restart between lock and reveal', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const client = await server.clientOf(ANI);
  const id = await seedSpace(client, {
    type: 'draw',
    title: 'Fair',
    members: { [budi.id]: 'viewer' },
  });
  const owner = await openApp(ani, { viewport: PHONE });
  await openSpace(owner, 'Fair');
  await press(owner, 'New draw');
  await owner.getByRole('textbox', { name: /^Name of the draw/ }).fill('Door prize');
  await press(owner, /^More winners/);
  await checkScreen(owner, 'draw-new');
  await press(owner, 'Create draw');
  const typed = owner.getByRole('textbox', { name: /^One name per line/ });
  await typed.fill('Citra');
  await press(owner, 'Add');
  // One name stands against two winners, so the list cannot be locked yet.
  await expect(text(owner, 'There are more winners than names.')).toBeVisible();
  await expect(button(owner, 'Lock the list')).toBeDisabled();
  // The content is 1,048,577 bytes, one more than a mebibyte, and must be refused as a whole.
  await importFile(owner, 'x'.repeat(1024 * 1024 + 1));
  await expect(text(owner, 'The file could not be read.')).toBeVisible();
  await checkScreen(owner, 'draw-open');
  // This name is typed but not added. The import and a cancelled lock must both leave it in the
  // field.
  await typed.fill('Fani');
  await importFile(owner, 'nama,kota\nDedi,Bogor\nEka,Medan\n');
  // The header row and the second column are dropped, so only the two names are added.
  await expect(text(owner, 'Dedi, Eka')).toBeVisible();
  await press(owner, 'All members of the Space');
  // Citra, Dedi and Eka plus the two members make five. Fani is still only typed and does not
  // count.
  await expect(text(owner, 'Participants (5)')).toBeVisible();
  // Nobody can be added after the lock.
  await press(owner, 'Lock the list');
  await press(owner, 'Cancel');
  await expect(typed).toHaveValue('Fani');
  await press(owner, 'Add');
  await expect(typed).toHaveValue('');
  await button(owner, 'Lock the list').scrollIntoViewIfNeeded();
  await checkScreen(owner, 'draw-lists');
  await pressAndConfirm(owner, 'Lock the list');
  await expect(button(owner, 'Draw now')).toBeDisabled();
  // The style is chosen before the reload, so the later check shows that the choice was kept.
  await radio(owner, 'Knockout').click();

  const member = await openApp(budi, { viewport: PHONE, reducedMotion: 'reduce' });
  await openSpace(member, 'Fair');
  await press(member, 'Door prize. Locked, not drawn yet');
  await checkScreen(member, 'draw-locked');
  await press(member, 'Join the shuffle');
  await expect(text(owner, '1 member(s) joined the shuffle.')).toBeVisible();

  // A wrong seed from the creator's other device draws nothing; the later draw shows it was read.
  const firstOp = JSON.parse(server.service.state.chats.get(id)!.messages[0]!.body!);
  await postOps(client, id, [
    revealDraw(firstOp.id, newMix()),
    createDraw({ title: 'Next', winners: 1 }),
  ]);
  await owner.reload();
  await openSpace(owner, 'Fair');
  await expect(button(owner, 'Next. List open')).toBeVisible();
  await press(owner, 'Door prize. Locked, not drawn yet');
  await expect(radio(owner, 'Knockout')).toBeChecked();
  await expectBriefly(owner, 'Drawing…', () => pressAndConfirm(owner, 'Draw now'));

  // The member's page uses reduced motion and needs no animation. The owner's page plays one first
  // and therefore gets up to 30 seconds.
  await expect(text(member, VERIFIED)).toBeVisible();
  await expect(button(member, 'Play the animation again')).toBeHidden();
  await expect(text(owner, VERIFIED)).toBeVisible({ timeout: 30_000 });
  await expect(winnerCards(owner)).toHaveCount(2);
  // The labels contain the place and the name, so equal lists mean the same people in the same
  // order.
  expect(await winners(owner)).toEqual(await winners(member));
  await checkScreen(owner, 'draw-result');
  await press(owner, 'Share the result');
  await expect(text(owner, /^Result of the draw Door prize:\s1\. .+\s2\. /)).toBeVisible();
});

test('no winner is named before the last mix has been read', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const draw = createDraw({ title: 'Arisan', winners: 1 });
  // With 200 names, a result computed without the last mix would hardly ever name the same winner
  // by luck, so a name shown too early becomes visible.
  const crowd = Array.from({ length: 200 }, (_, index) => `Guest ${index}`);
  const id = await seedSpace(await server.clientOf(ANI), {
    type: 'draw',
    title: 'Fair',
    members: { [budi.id]: 'viewer' },
    ops: [draw, addEntrants(draw.id, crowd)],
  });
  const owner = await openApp(ani, { reducedMotion: 'reduce' });
  await openSpace(owner, 'Fair');
  await press(owner, 'Arisan. List open');
  await radio(owner, 'Draw by myself (at once)').click();
  await pressAndConfirm(owner, 'Lock the list');
  await expect(button(owner, 'Draw now')).toBeEnabled();

  const path = `/v1/conversations/${id}/messages`;
  // The delay comes before Budi's mix is posted, so a read of the messages takes at least five
  // seconds and the owner presses the button while the mix is probably still unknown to the page.
  await server.fault({ method: 'GET', path, delayMs: 5000, times: 1000 });
  await postOps(await server.clientOf(BUDI), id, [addMix(draw.id, newMix())]);
  // Each label seen for the first place is kept from before the draw on, including one that is
  // replaced a moment later.
  const shown = await owner.evaluateHandle(() => {
    const labels = new Set<string | null>();
    const note = () => {
      for (const card of document.querySelectorAll('[aria-label^="Winner 1"]'))
        labels.add(card.ariaLabel);
    };
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true });
    return labels;
  });
  await pressAndConfirm(owner, 'Draw now');
  const isFinal = async () => {
    const { messages } = server.service.state.chats.get(id)!;
    const log = messages.map(({ authorId, body }) => ({ by: authorId, op: JSON.parse(body!) }));
    // The expected winner comes from the log stored on the server, using the app's own
    // calculation. Before the reveal there is no result, so the comparison is false and the poll
    // goes on.
    const winner = drawResult(stateOf('draw', log), draw.id)?.winners[0]?.name;
    return (await winners(owner))[0] === `Winner 1: ${winner}`;
  };
  await expect.poll(isFinal).toBe(true);
  // One label in the set means that no other name was ever shown for the first place.
  expect(await shown.evaluate((labels) => [...labels])).toEqual(await winners(owner));
});

test('each animation lands on the winner, and a new style replays the same place', async ({
  server,
  openApp,
}) => {
  const [ani] = await server.seed(ANI);
  const names = ['Citra Lestari', 'Dedi', 'Eka Putri', 'Fajar', 'Gita', 'Hendra Wijaya Kusuma'];
  const draw = createDraw({ title: 'Arisan', winners: 3 });
  const { built, seed } = lockDraw(draw.id, names, undefined, true);
  // Creation, names, lock and reveal are seeded in this order, so the Space opens with a finished
  // draw whose result cannot change during the test.
  const ops = [draw, addEntrants(draw.id, names), built, revealDraw(draw.id, seed)];
  await seedSpace(await server.clientOf(ANI), { type: 'draw', title: 'Fair', ops });
  const page = await openApp(ani, { viewport: NARROW, theme: 'dark', hasClock: true });
  await openSpace(page, 'Fair');
  await press(page, 'Arisan. Drawn');
  await expect(winnerCards(page)).toHaveCount(3);
  // The list is reversed because the animation reveals the last place first: place 3, then 2, then
  // 1.
  const lastFirst = (await winners(page)).reverse();
  // From here on time stands still, and timers fire only when the test moves the clock.
  await page.clock.pauseAt(Date.now() + 60_000);
  await press(page, 'Play the animation again');

  /** In steps, because each timer is set only after the render that the previous one caused. */
  async function playUntil(isReached: () => Promise<boolean>) {
    // The condition is checked after every quarter of a second, so the clock can pass the wanted
    // moment by less than 250 ms.
    while (!(await isReached())) await page.clock.runFor(250);
  }
  // The animation is hidden from assistive technology and is found by the names in it. Queries by
  // role skip it, so its moving names are not mistaken for winner cards.
  const stage = page.locator('[aria-hidden=true]', { hasText: /Citra|Dedi|Eka|Fajar|Gita|Hendra/ });
  // Rotated pieces appear when a winner has been reached, which makes them the sign that the reel
  // has stopped.
  const hasConfetti = async () => (await stage.locator('[style*="rotate"]').count()) > 0;
  await playUntil(hasConfetti);
  await page.clock.runFor(700);
  const rowInWindow = await stage.evaluate((view) => {
    const { x, y, width, height } = view.getBoundingClientRect();
    // All elements under the middle of the stage are listed from the top down, so confetti lying
    // over the name does not hide it from the search.
    const under = document.elementsFromPoint(x + width / 2, y + height / 2);
    return under.find((one) => one.matches('[dir=auto]'))?.textContent;
  });
  expect(`Winner 3: ${rowInWindow}`).toBe(lastFirst[0]);
  await screenshot(page, 'draw-roulette');
  await radio(page, 'Shuffle').click();
  await page.clock.runFor(1000);
  // Changing the style starts the same place again. A winner card at this point would mean that
  // the third place had been skipped.
  expect(await winners(page)).toEqual([]);
  await screenshot(page, 'draw-shuffle');
  await playUntil(async () => (await winners(page)).length === 1);
  await radio(page, 'Knockout').click();
  // Names that are out are struck through, so the winner is the only one left without a line.
  const notStruck = () =>
    stage
      .locator('[dir=auto]')
      .evaluateAll((texts) =>
        texts
          .filter((one) => getComputedStyle(one).textDecorationLine !== 'line-through')
          .map((one) => one.textContent),
      );
  await playUntil(async () => (await notStruck()).length === 1);
  // A list with one entry turns into just that entry inside a template string, so it can be
  // compared with the label.
  expect(`Winner 2: ${await notStruck()}`).toBe(lastFirst[1]);
  await screenshot(page, 'draw-knockout');
  await playUntil(async () => (await winners(page)).length === 2);
  // Only places 3 and 2 may be named now, while the first place is still being played.
  expect(await winners(page)).toEqual(lastFirst.slice(0, 2));
  await page.clock.runFor(500);
  await expect(stage).toBeInViewport({ ratio: 0.95 });
  await expect(button(page, 'Skip')).toBeInViewport();
  await screenshot(page, 'draw-last-place');
  await press(page, 'Skip');
  await expect(text(page, VERIFIED)).toBeVisible();
});

test('long lists are folded, and only the device that locked can draw', async ({
  server,
  openApp,
}) => {
  const [ani] = await server.seed(ANI);
  const client = await server.clientOf(ANI);
  const draw = createDraw({ title: 'Arisan', winners: 1 });
  const crowd = Array.from({ length: 40 }, (_, index) => `Guest ${index}`);
  // There are 21 additions, one of 40 names and 20 of a single name. One of them stays folded,
  // which is why the button speaks of one name.
  const lists = [crowd, ...Array.from({ length: 20 }, (_, index) => [`Late ${index}`])];
  const ops = [draw, ...lists.map((names) => addEntrants(draw.id, names))];
  const id = await seedSpace(client, { type: 'draw', title: 'Fair', ops });
  const page = await openApp(ani);
  await openSpace(page, 'Fair');
  await press(page, 'Arisan. List open');
  await press(page, 'Show more (1 name not shown yet)');
  await expect(text(page, 'Late 19')).toBeVisible();
  // Content taller than its box means that the row of names is cut off.
  const isCut = () =>
    text(page, /^Guest 0, /).evaluate((row) => row.scrollHeight > row.clientHeight);
  expect(await isCut()).toBe(true);
  await press(page, 'Show all names');
  await expect.poll(isCut).toBe(false);

  // Only the lock operation is posted. The seed that belongs to it stays in the test, so the page
  // sees a locked draw that it cannot reveal.
  await postOps(client, id, [lockDraw(draw.id, lists.flat(), undefined, true).built]);
  await pressAndConfirm(page, 'Draw now');
  await expect(text(page, /^This draw's seed is not on this device/)).toBeVisible();
  await checkScreen(page, 'draw-no-seed');
});
