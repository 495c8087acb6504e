/*
 * Drives shared spaces of notes and tasks in real browser windows, against a local server that
 * each test gets for itself. A test seeds people, and often a ready space, then works by
 * accessible names and reads the outcome on screen, in another member's window or in the server's
 * request log. Changes by other members can also come through a client of the server while the
 * window under test stays open. Failures are staged before the step that sends, through server
 * faults, a routed refusal or a lost connection. Later steps build on the roles and notes that
 * earlier ones left.
 */
import type { Locator, Page } from '@playwright/test';
import { addChecklistItem, createTask, deleteEntity, updateNote } from '#/spaces/core/ops/builders';
import { addDays, todayYmd } from '#/spaces/core/values/dates';
import { Refusal } from '#server/core/refusal';
import { postOps, seedSpace } from '#test/spaceSeed';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { openSpace, spaceMenu, spacesTab } from './support/spaceSteps';
import { bubble, chatRow, composer, openChat } from './support/steps';
import { untilStored } from './support/stored';
import { withinAMoment } from './support/withinAMoment';

/**
 * A string has to match the whole name, so 'Link' does not find 'Link to a group'. Playwright
 * ignores `exact` for a regular expression, which may match just a part of the name.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
/**
 * Where a confirmation repeats the label of the button that opened it, two matches can exist at
 * once. `last()` takes the later one in document order, where a plain click would fail on more
 * than one match. It also means that a press does not prove that the name is unique.
 */
const press = (page: Page, name: string | RegExp) => button(page, name).last().click();
const tab = (page: Page, name: RegExp) => page.getByRole('tab', { name }).click();
/**
 * Several boxes can share a name, as 'Text of the item' does. Filling or reading such a field
 * needs `first()` or `last()`, while counting works on all of them.
 */
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

/**
 * A function, so that the due date is worked out when a test asks for it and is always the day
 * before. Several tests count on the contents: two checklist items give '0 of 2 done', and two
 * tasks give 'Tasks (2)'.
 */
const packingList = () => [
  updateNote('note-packing', {
    title: 'Packing',
    labels: ['trip', 'family'],
    color: 'teal',
    pinned: true,
  }),
  addChecklistItem('note-packing', 'Tent', 1, undefined, ['borrowed']),
  addChecklistItem('note-packing', 'Stove', 2),
  updateNote('note-route', { title: 'Route', body: 'Leave at six, breakfast in Bogor.' }),
  createTask({ title: 'Book the campsite', due: addDays(todayYmd(), -1), noteId: 'note-route' }),
  createTask({ title: 'Buy gas', labels: ['shop'] }),
];

test('two members make a space and edit one note together', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Shall we plan the trip?');
  const page = await openApp(ani);
  await spacesTab(page).click();
  await expect(heading(page, 'No Spaces yet')).toBeVisible();
  await checkScreen(page, 'spaces-empty');
  await press(page, 'New Space');
  await field(page, 'Space name').fill('Trip');
  await checkScreen(page, 'space-new');
  await press(page, 'Create Space');
  await expect(heading(page, 'No notes yet')).toBeVisible();

  await press(page, 'Members');
  await press(page, 'Add people');
  await page.getByRole('dialog').getByRole('button', { name: /Budi/ }).click();
  await checkScreen(page, 'space-add-people');
  await press(page, 'Add');
  await press(page, 'Change role · Budi');
  await checkScreen(page, 'space-members');
  await page.keyboard.press('Escape');

  // The blank that ends the title survives the pause in which the trimmed title is saved.
  await press(page, 'New note');
  await expect(field(page, 'Title')).toBeFocused();
  await page.keyboard.type('Buy ');
  // The button is the sign that the pause has passed and the note exists. Without this wait, both
  // halves of the title could go out in one save, and the blank at the end would never be put to
  // the test.
  await expect(button(page, 'Pin note')).toBeVisible();
  await page.keyboard.type('milk');
  await expect(field(page, 'Title')).toHaveValue('Buy milk');
  await press(page, 'Add item');
  // After an empty item, the words that are typed next still have a line to go to.
  await press(page, 'Add item');
  // Each line break is typed as Enter, which opens another line: 'Oat', then 'Soy', then an empty
  // one. Moving on to the body leaves the empty line behind, so two items are expected below, not
  // three.
  await page.keyboard.type('Oat\nSoy\n');
  await field(page, 'Write a note').fill('From the market');
  await expect(field(page, 'Text of the item')).toHaveCount(2);
  // The last options button belongs to 'Soy', so moving that item up has to put it before 'Oat'.
  await button(page, 'Item options').last().click();
  await press(page, 'Move up');
  await expect(field(page, 'Text of the item').first()).toHaveValue('Soy');
  await expect(heading(page, 'Saved')).toBeVisible();
  await checkScreen(page, 'note-editor');

  const other = await openApp(budi, { viewport: WIDE, theme: 'dark' });
  await openSpace(other, 'Trip');
  await press(other, 'Buy milk, From the market, 0 of 2 done');
  await field(other, 'Write a note').fill('From the corner shop');
  // Ani's window still has the note open with her own body text. Budi's text replaces it, and the
  // alert has to tell her so.
  await expect(page.getByRole('alert')).toContainText('Another member just changed this note');
  await expect(field(page, 'Write a note')).toHaveValue('From the corner shop');
  await checkScreen(page, 'note-conflict');
  await press(page, 'OK');

  // The last words are sent although the whole space closes before the pause is over.
  await field(other, 'Title').fill('Buy oat milk');
  await tab(other, /^Chats/);
  // Read in Ani's window, so it can pass only after the title has travelled from Budi's window
  // through the server.
  await expect(field(page, 'Title')).toHaveValue('Buy oat milk');
  await openSpace(other, 'Trip');
  await press(other, /^Buy oat milk/);
  await checkScreen(other, 'note-wide');

  await press(page, 'Note options');
  // The first press asks and the second confirms. Budi's window has the same note open at this
  // time, which is why the notice of the deletion is looked for there.
  await press(page, 'Delete note');
  await press(page, 'Delete note');
  await expect(other.getByText('This note has been deleted.')).toBeVisible();
  await spaceMenu(other).click();
  await press(other, 'Leave Space');
  await press(other, 'Leave Space');
  await expect(chatRow(other, 'Trip')).toBeHidden();
  await expect(page.getByText('Owner · 1 member')).toBeVisible();
});

test('tasks are ticked, undone, shared, and kept while offline', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const { conversationId } = await server.say(budi, ani, 'What is left to do?');
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Trip', ops: packingList() });
  const page = await openApp(ani, { hasClock: true });
  await openSpace(page, 'Trip');
  await expect(button(page, /^Packing, Tent, 0 of 2 done, Pinned/)).toBeVisible();
  await checkScreen(page, 'notes-list');
  // The two seeded tasks are counted. The two checklist items of the note are not.
  await tab(page, /^Tasks \(2\)/);
  const gas = page.getByRole('checkbox', { name: 'Buy gas' });
  // Undo exists only as a result of the tick, so both clicks go into one step in this order. The
  // box has to be clear again afterwards, or the next click on it would untick the task instead of
  // finishing it.
  await withinAMoment(page, async () => {
    await gas.click();
    await press(page, 'Undo');
  });
  await expect(gas).not.toBeChecked();
  await checkScreen(page, 'tasks');
  await gas.click();
  await expect(button(page, 'Done (1)')).toBeVisible();
  // By now a tick that is still on its way has its notice. Below, only the new task may wait.
  await expect(page.getByText(/waiting to send/)).toHaveCount(0);

  // A share that fails leaves nothing in the chat, so the second try sends one message.
  await press(page, 'Share tasks');
  await page.getByRole('radio', { name: 'Budi' }).click();
  await checkScreen(page, 'space-share');
  // The path names this one conversation. With a wildcard, an operation of the space, which is
  // posted to a path of the same shape, could use up the fault, and the share would go through at
  // the first try.
  await server.fault({
    method: 'POST',
    path: `/v1/conversations/${conversationId}/messages`,
    status: 403,
    code: 'forbidden',
  });
  await press(page, 'Send to Budi');
  await expect(page.getByText('It was not sent. Try again.')).toBeVisible();
  await press(page, 'Send to Budi');
  await expect(heading(page, 'Share to chat')).toBeHidden();

  await page.context().setOffline(true);
  await press(page, 'New task');
  await field(page, 'Task').fill('Check the tyres');
  await page.getByRole('radio', { name: 'Tomorrow' }).click();
  await checkScreen(page, 'task-sheet');
  await press(page, 'Save');
  await expect(page.getByText('1 waiting to send, no connection')).toBeVisible();
  await checkScreen(page, 'space-offline');

  // The task goes out when the connection is back, although its space has been closed.
  await press(page, 'Back');
  await page.context().setOffline(false);
  // Searches the bodies of the requests that the server has received. A request without a body
  // counts as an empty string, because `JSON.stringify(undefined)` gives undefined and `includes`
  // would then throw.
  const sent = async () =>
    (await server.requests()).filter(({ body }) =>
      JSON.stringify(body ?? '').includes('Check the tyres'),
    );
  // Expects exactly one request: if the task had already gone out twice, the count could not fall
  // back to one and the poll would run out. The long limit leaves room for a delay before the next
  // attempt.
  await expect.poll(sent, { timeout: 60_000 }).toHaveLength(1);
  await tab(page, /^Chats/);
  await openChat(page, 'Budi');
  await expect(bubble(page, 'Book the campsite')).toHaveCount(1);
});

test('a space is linked to a group from both sides', async ({ server, openApp }) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  const client = await server.clientOf(ANI);
  // The HTTP method is the first word of the string, so `get` sends a POST here, and a PUT where
  // roles are changed.
  await client.get('POST /v1/conversations', {
    kind: 'group',
    title: 'Family',
    memberIds: [budi.id, citra.id],
  });
  await seedSpace(client, { type: 'notes', title: 'Trip' });
  const page = await openApp(ani);
  await openSpace(page, 'Trip');
  await press(page, 'About the Space Trip');
  await press(page, 'Link to a group');
  // Looks only inside the dialog, because the pattern would also match a button for the group
  // elsewhere on the page.
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Family/ })
    .click();
  await checkScreen(page, 'space-link');
  await press(page, 'Link');
  // The space was seeded without further members. Ani owns it, and Budi and Citra come in through
  // the group, which makes three.
  await expect(page.getByText('Owner · 3 members')).toBeVisible();
  await press(page, 'Members');
  // Citra is still in the group, so removing her lists her under 'No access' instead of dropping
  // her. 'Follow the group' takes that exception back.
  await press(page, 'Remove · Citra');
  await press(page, 'Remove');
  await expect(heading(page, 'No access')).toBeVisible();
  await checkScreen(page, 'space-excluded');
  await press(page, 'Follow the group · Citra');
  await expect(heading(page, 'No access')).toBeHidden();
  await page.keyboard.press('Escape');
  await press(page, 'About the Space Trip');
  await expect(page.getByText('Group members: Editor')).toBeVisible();
  await checkScreen(page, 'space-info');
  await press(page, 'Rename');
  await field(page, 'Space name').fill('Camping');
  await page.keyboard.press('Enter');
  await expect(button(page, 'About the Space Camping')).toBeVisible();
  await press(page, 'Back');

  // When only the link fails, the second press links the space that the first one made.
  await tab(page, /^Chats/);
  await press(page, /^Family/);
  await press(page, /menu$/i);
  await press(page, 'Spaces');
  await press(page, 'New Space');
  await field(page, 'Space name').fill('Recipes');
  await press(page, 'Next');
  // The wildcard stands for the id of a space that does not exist yet. Only the request for the
  // link is refused, so the space itself is made, and the button then reads 'Link'. The single
  // 'Recipes' row further down shows that the second press made no other space.
  await server.fault({
    method: 'POST',
    path: '/v1/spaces/*/links',
    status: 409,
    code: 'space_full',
  });
  await press(page, 'Create and link');
  await expect(page.getByRole('alert')).toContainText('was made but is not linked');
  await press(page, 'Link');
  await expect(button(page, 'Open the Space Recipes')).toBeVisible();
  await checkScreen(page, 'group-spaces');
  await press(page, 'Unlink Camping');
  await press(page, 'Unlink');
  await expect(button(page, 'Open the Space Camping')).toBeHidden();
  await press(page, 'Open the Space Recipes');
  await expect(button(page, 'About the Space Recipes')).toBeVisible();
  await press(page, 'Back');
  await expect(chatRow(page, 'Recipes')).toHaveCount(1);

  // The group's profile leads to the same sheet, and the space can end the link from its side.
  await tab(page, /^Chats/);
  await press(page, /^Family/);
  // The same pattern is pressed twice: first on the row in the list, then on the name in the open
  // chat. Without waiting for the composer, the second press could hit the row again.
  await expect(composer(page)).toBeVisible();
  await press(page, /^Family/);
  await press(page, 'Linked Spaces');
  await press(page, 'Link an existing Space');
  await checkScreen(page, 'group-spaces-pick');
  await press(page, /^Camping/);
  await press(page, 'Link');
  await press(page, 'Open the Space Camping');
  await press(page, 'About the Space Camping');
  await press(page, 'Unlink');
  await expect(page.getByText('Unlink "Family"?')).toBeVisible();
  await press(page, 'Unlink');
  await expect(page.getByText('Owner · 1 member')).toBeVisible();
});

/**
 * Refuses the operation however often it is sent, as a server would. The first read of a new space
 * sends what is in the outbox too, and that copy would get past a fault for one request.
 */
async function refuseNextOperation(page: Page) {
  // Holds the id of the first operation seen after the call, and keeps it for as long as the page
  // lives. With the ids a, a, b, both copies of a are refused and b goes through, which is how a
  // new attempt under a new id can succeed.
  let refusedId: string | undefined;
  await page.route('**/v1/conversations/*/messages', async (route) => {
    const id = route.request().postDataJSON()?.id;
    refusedId ??= id;
    // A request without an id neither becomes the refused one nor is held up. `fallback` passes it
    // on to other handlers or the network.
    if (!id || id !== refusedId) return route.fallback();
    // The body is built by the server's own `Refusal` class, so the app gets the same shape as
    // from a real refusal.
    await route.fulfill({ status: 403, json: await new Refusal('forbidden').toResponse().json() });
  });
}

test('a message becomes a task, in one new space even after a refusal', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Please water\nthe plants');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await bubble(page, 'Please water').click({ button: 'right' });
  await press(page, /^Make a task/);
  await expect(field(page, 'What needs to be done?')).toHaveValue('Please water the plants');
  await checkScreen(page, 'make-task');
  // Set up just before the first press, since whatever message with an id leaves the page next is
  // the one that gets refused.
  await refuseNextOperation(page);
  await press(page, 'Create task');
  await expect(page.getByText('You can only read this Space.')).toBeVisible();
  // The press is handed over as a function because the watch has to be running before the toast
  // appears.
  await expectBriefly(page, 'Task added to My tasks', () => press(page, 'Create task'));
  await press(page, /^Back/);
  await openSpace(page, 'My tasks');
  // One task after two presses: had the refused attempt been kept as well, the tab would say 2.
  await tab(page, /^Tasks \(1\)/);
  await expect(page.getByRole('checkbox', { name: 'Please water the plants' })).toBeVisible();
});

test('a viewer reads and follows changes, but can change nothing', async ({ server, openApp }) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  // `as const` keeps the role as the literal 'viewer'. Otherwise its type would widen to `string`.
  const members = { [budi.id]: 'viewer' } as const;
  const id = await seedSpace(owner, { type: 'notes', title: 'Trip', members, ops: packingList() });
  // With the Indonesian locale, the checks after this go by seeded words and by attributes, not by
  // the app's English labels.
  const page = await openApp(budi, { viewport: NARROW, language: 'id', theme: 'dark' });
  await openSpace(page, 'Trip');
  // The note had no body, so its row began with 'Packing, Tent'. Once the body arrives, the row
  // begins with 'Packing, Pack on Friday', which shows that an open window follows the change
  // without a reload.
  await postOps(owner, id, [updateNote('note-packing', { body: 'Pack on Friday' })]);
  await expect(button(page, /^Packing, Pack on Friday/)).toBeVisible();
  // The longest label wraps inside its note.
  const label = 'm'.repeat(40);
  await postOps(owner, id, [updateNote('note-route', { labels: [label] })]);
  const row = button(page, /^Route/);
  // The right edge is the left position plus the width, so x = 20 and width = 100 give 120. For an
  // element that is not visible, `boundingBox` gives null, and taking it apart fails the test.
  const rightEdge = async (part: Locator) => {
    const { x, width } = (await part.boundingBox())!;
    return x + width;
  };
  expect(await rightEdge(row.getByText(label))).toBeLessThan(await rightEdge(row));
  await checkScreen(page, 'notes-viewer');
  await press(page, /^Packing/);
  await expect(page.getByRole('checkbox', { name: 'Tent' })).toBeDisabled();
  await expect(page.locator('textarea:not([readonly])')).toHaveCount(0);
  await checkScreen(page, 'note-viewer');
});

test('the only edit of a visit is sent although the space closes at once', async ({
  server,
  openApp,
}) => {
  await server.seed(ANI);
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Trip', ops: packingList() });
  const page = await openApp(ANI, { viewport: WIDE });
  await openSpace(page, 'Trip');
  await press(page, /^Route/);
  await field(page, 'Write a note').fill('Leave at five');
  await tab(page, /^Chats/);
  // The request log is the evidence here, since text kept in the window would not prove that the
  // edit was sent.
  await expect.poll(async () => JSON.stringify(await server.requests())).toContain('Leave at five');
});

test('refusals are dismissed, and the owner hands the space over and leaves', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const members = { [budi.id]: 'viewer' } as const;
  const client = await server.clientOf(ANI);
  const ops = [...packingList(), createTask({ title: 'Check the tyres' })];
  const id = await seedSpace(client, { type: 'notes', title: 'Trip', members, ops });
  const page = await openApp(ani);
  await openSpace(page, 'Trip');
  await tab(page, /^Tasks/);
  const path = '/v1/conversations/*/messages';
  // Five refusals for five operations: three ticked tasks and two changes of colour. Another
  // operation on this path before the colours would use one up, and the last colour would be
  // accepted.
  await server.fault({ method: 'POST', path, status: 409, code: 'space_records_full', times: 5 });
  for (const name of ['Book the campsite', 'Buy gas', 'Check the tyres'])
    await page.getByRole('checkbox', { name }).click();
  await tab(page, /^Notes/);
  await press(page, /^Route/);
  for (const name of ['Red', 'Green']) await page.getByRole('radio', { name }).click();
  await expect(page.getByText('+1 more refused')).toBeVisible();
  await expect(heading(page, 'Not saved')).toBeVisible();
  await checkScreen(page, 'space-refused');
  // Each press needs a notice that is still there, so the loop would fail if there were fewer than
  // four to dismiss.
  for (let left = 4; left > 0; left--) await press(page, 'Dismiss notice');
  await expect(heading(page, 'Saved')).toBeVisible();

  await press(page, 'Members');
  await expect(page.getByRole('dialog').getByText('Viewer', { exact: true })).toBeVisible();
  // As on another device.
  await client.get(`PUT /v1/spaces/${id}/members/${budi.id}`, { role: 'admin' });
  await expect(page.getByRole('dialog').getByText('Admin', { exact: true })).toBeVisible();
  await press(page, 'Change role · Budi');
  await page.getByRole('radio', { name: 'Editor' }).click();
  // The list of roles has its own 'Editor', which the next check could take for the role in the
  // member's row. It has to be gone first.
  await expect(page.getByRole('radio', { name: 'Editor' })).toBeHidden();
  await expect(page.getByRole('dialog').getByText('Editor', { exact: true })).toBeVisible();
  await press(page, 'Hand over the Space · Budi');
  await press(page, 'Hand over the Space');
  // Ani can leave only now: handing over makes Budi the owner and leaves her as an admin.
  await expect(button(page, 'Leave Space')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('Admin · 2 members')).toBeVisible();
  await press(page, 'Back to the notes');
  await press(page, 'Back');
  await chatRow(page, 'Trip').click({ button: 'right' });
  await checkScreen(page, 'space-row-menu');
  await press(page, 'Leave Space');
  await press(page, 'Leave Space');
  await expect(heading(page, 'No Spaces yet')).toBeVisible();
});

test('without their tab, spaces are listed among the chats', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Trip' });
  const page = await openApp(ani);
  await tab(page, /^Settings/);
  await press(page, /^Appearance & language/);
  await page.getByRole('switch', { name: 'Show the Spaces tab' }).click();
  // The reload must not come before the setting is stored, or the page could start again with the
  // tab still there.
  await untilStored(page, 'space-tab-hidden');
  await page.reload();
  await expect(chatRow(page, 'Trip')).toBeVisible();
  // Only the filter above the list still has this name.
  await expect(spacesTab(page)).toHaveCount(1);
  await spacesTab(page).click();
  await expect(chatRow(page, 'Budi')).toBeHidden();
  await checkScreen(page, 'spaces-among-chats');
  await chatRow(page, 'Trip').click();
  await expect(heading(page, 'No notes yet')).toBeVisible();
});

test('an open space sends what waits as soon as the connection is back', async ({
  server,
  openApp,
}) => {
  await server.seed(ANI);
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Trip', ops: packingList() });
  const page = await openApp(ANI);
  await openSpace(page, 'Trip');
  await tab(page, /^Tasks/);
  // After eight failures the space waits for at least 45 seconds.
  const path = '/v1/conversations/*/messages';
  await server.fault({ method: 'POST', path, status: 503, times: 8 });
  await page.getByRole('checkbox', { name: 'Buy gas' }).click();
  // Counts the answers the server gave with 503, whether a press or the app's own retry caused
  // them.
  const failures = async () =>
    (await server.requests()).filter(({ status }) => status === 503).length;
  // The tick causes the first failure and seven presses cause the rest, 1 + 7 = 8. A retry by the
  // app itself may come in between, so the count may already be higher than the loop expects.
  for (let count = 1; count < 8; count++) {
    await expect.poll(failures).toBeGreaterThanOrEqual(count);
    await press(page, 'Try again');
  }
  await expect.poll(failures).toBe(8);
  await expect(page.getByText('1 waiting to send, no connection')).toBeVisible();
  // Dropping the stream makes the window connect again. That return has to send the tick, long
  // before the wait is over.
  await server.control('/stream', { do: 'drop' });
  await expect(page.getByText(/waiting to send/)).toBeHidden();
});

test('what is being typed stays while others change the role or delete the task', async ({
  server,
  openApp,
}) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  const members = { [budi.id]: 'editor' } as const;
  const gas = createTask({ title: 'Buy gas' });
  const id = await seedSpace(owner, { type: 'notes', title: 'Trip', members, ops: [gas] });
  const page = await openApp(budi);
  await openSpace(page, 'Trip');
  await tab(page, /^Tasks/);
  await press(page, 'New task');
  await field(page, 'Task').fill('Check the tyres');
  for (const role of ['admin', 'editor']) {
    await owner.get(`PUT /v1/spaces/${id}/members/${budi.id}`, { role });
    // A string given to `getByText` ignores case, so 'admin' also finds 'Admin'. Waiting for each
    // role makes sure that both changes arrive while the task sheet is open.
    await expect(page.getByText(`${role} · 2 members`)).toBeVisible();
  }
  await press(page, 'Save');
  await expect(page.getByRole('checkbox', { name: 'Check the tyres' })).toBeVisible();

  await press(page, 'Buy gas');
  await field(page, 'Task').fill('Buy gas and matches');
  await postOps(owner, id, [deleteEntity('task', gas.id)]);
  // Waits until the deletion has reached this window. Saving earlier could still succeed, and the
  // alert below would not come.
  await expect(page.getByRole('checkbox', { name: 'Buy gas' })).toBeHidden();
  await press(page, 'Save');
  await expect(page.getByRole('alert')).toContainText('That entry could not be saved.');
  await expect(field(page, 'Task')).toHaveValue('Buy gas and matches');
});

test('a line that was refused to a new viewer leaves no empty line', async ({
  server,
  openApp,
}) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  const members = { [budi.id]: 'editor' } as const;
  const id = await seedSpace(owner, { type: 'notes', title: 'Trip', members, ops: packingList() });
  const page = await openApp(budi);
  await openSpace(page, 'Trip');
  await press(page, /^Packing/);
  // Only the one request is refused, and Budi's role on the server is still editor. The role
  // changes later, so the test can look at the list in between.
  await server.fault({
    method: 'POST',
    path: '/v1/conversations/*/messages',
    status: 403,
    code: 'forbidden',
  });
  await press(page, 'Add item');
  await page.keyboard.type('Rope');
  await expect(page.getByRole('alert')).toContainText('You can only read this Space.');
  // Tent, Stove and the refused line make three. When Budi becomes a viewer, the refused line goes
  // and the two seeded ones stay.
  await expect(field(page, 'Text of the item')).toHaveCount(3);
  await owner.get(`PUT /v1/spaces/${id}/members/${budi.id}`, { role: 'viewer' });
  await expect(field(page, 'Text of the item')).toHaveCount(2);
});
