/** Calls between real windows, with real media. What arrives is judged by the receiver's statistics. */

import type { Page } from '@playwright/test';
import { forwardCall } from './support/callLine';
import { expectNothingLeft, expectReceiving, sending, watchCalls } from './support/callMedia';
import { enterDemo } from './support/enterDemo';
import { expect, NARROW, test, WIDE, type WindowOptions } from './support/fixtures';
import { ANI, BUDI, CITRA, type PersonSeed } from './support/people';
import { checkScreen, screenshot } from './support/screens';
import { pressAndConfirm } from './support/settingsSteps';
import { bubble, button, chatRow, openChat, sendText } from './support/steps';
import { withinAMoment } from './support/withinAMoment';

const press = (page: Page, name: string | RegExp) => button(page, name).click();
/**
 * Looks inside the dialog alone, so the same words in the chat list or log behind it do not count.
 * A string must match the whole text, and two matching elements fail the step.
 */
const see = (page: Page, text: string | RegExp) =>
  expect(page.getByRole('dialog').getByText(text, { exact: true })).toBeVisible();
/**
 * The name must match in full. While Citra is being rung her tile is "Citra, Ringing…", so a
 * search for "Citra" would not find it.
 */
const tile = (page: Page, name: string) => page.getByRole('group', { name, exact: true });
/**
 * Accepts the tab's label in both languages, because one window may run in Indonesian. The pattern
 * is open at its end, so a label that goes on after the word still matches.
 */
const openLog = (page: Page) => page.getByRole('tab', { name: /^(Calls|Panggilan)/ }).click();
/**
 * Has room for one digit of minutes: "0:07" matches, "10:00" does not. A step that looks for it
 * must come within ten minutes of talk.
 */
const CLOCK = /^\d:\d\d$/;
/** A second press that comes sooner counts as a double tap. */
const DOUBLE_TAP_MS = 500;

/** No time-out of the server may end a call just because the machine is busy. */
const PATIENT_SERVER = {
  callRingSeconds: 600,
  callConnectSeconds: 600,
  callPingSeconds: 600,
  callDirectTimeoutMs: 60_000,
};

// Encoding video takes much of the processor, so these journeys run one after another.
test.describe.configure({ mode: 'default', timeout: 240_000 });

/**
 * Adds `join`, which opens a person's window with the patient limits set. Seed before joining, or
 * the limits are lost. Each join sends these limits again, so a test that wants other values must
 * set them after its last join.
 */
const callTest = test.extend<{ join(person: PersonSeed, options?: WindowOptions): Promise<Page> }>({
  async join({ openApp, server }, use) {
    await use(async (person, options) => {
      // Only now, because seeding resets the limits.
      await server.control('/limits', PATIENT_SERVER);
      const page = await openApp(person, options);
      // The watch is in place before the test gets the page, and so before it can start or answer
      // a call there.
      await watchCalls(page);
      return page;
    });
  },
});

// One call is carried through its whole life, and each step relies on the state the step before it
// left behind.
callTest('a direct video call from the first ring to the log', async ({ server, join }) => {
  const [aniUser, budiUser] = await server.seed(ANI, BUDI);
  // A message from Budi gives Ani the chat that she opens to call him.
  await server.say(budiUser, aniUser, 'Call me');
  const [ani, budi] = await Promise.all([
    join(ANI),
    join(BUDI, { theme: 'dark', viewport: NARROW }),
  ]);
  await openChat(ani, 'Budi');
  await press(ani, 'Video call');
  await see(budi, 'Incoming video call');
  await see(ani, 'Ringing…');
  await checkScreen(budi, 'call-incoming');
  await press(budi, 'Answer call');
  // Both ends are checked because the two directions are separate: Budi may receive Ani well while
  // nothing of his reaches her.
  for (const page of [ani, budi]) {
    await see(page, 'Encrypted · direct');
    await expectReceiving(page, 'audio');
    await expectReceiving(page, 'video');
  }
  await checkScreen(ani, 'call-video');
  // The digits are read from Ani's button, and the same label is then looked for at Budi. If his
  // window showed another code, the press would find no button.
  const code = await button(ani, /^Security code \d{4}$/).getAttribute('aria-label');
  await press(budi, code!);
  await checkScreen(budi, 'call-code');
  await budi.keyboard.press('Escape');

  await press(ani, 'Swap the two videos');
  await press(ani, 'More call options');
  await checkScreen(ani, 'call-more');
  await press(ani, 'Switch camera');
  await expectReceiving(budi, 'video');
  await press(ani, 'Turn camera off');
  // What remains is Budi's own picture. Ani's element has to go away when her camera stops, not
  // stand still on its last frame.
  await expect(budi.locator('video')).toHaveCount(1);
  await screenshot(budi, 'call-peer-camera-off');

  // The call must shrink to its bar before Ani can type in the chat that lies under it.
  await press(ani, 'Minimize call');
  await press(ani, 'Mute microphone');
  // The camera is already off, so muting leaves nothing to send. It is polled because the senders
  // may change a moment after the press.
  await expect.poll(() => sending(ani)).toEqual([]);
  await sendText(ani, 'Still here');
  await expect(bubble(ani, 'Still here')).toBeVisible();
  // Ani is muted and her call is minimized, yet Budi's sound must still arrive: hearing him may
  // not depend on the full call screen.
  await expectReceiving(ani, 'audio');
  await checkScreen(ani, 'call-bar');

  await press(budi, 'End call');
  await see(ani, 'Call ended');
  await see(ani, /^Duration \d:\d\d$/);
  await screenshot(ani, 'call-ended');
  // Checked before "Close" is pressed, so the media has to be released by the end of the call
  // itself and not by closing its window.
  for (const page of [ani, budi]) await expectNothingLeft(page);
  for (const page of [ani, budi]) await press(page, 'Close');
  // Ani still has the chat open and must leave it to reach the tabs. Budi never opened one.
  await press(ani, 'Back');
  for (const page of [ani, budi]) await openLog(page);
  // The same call is logged from two sides, outgoing for Ani and incoming for Budi, with its
  // length at the end of the label.
  await expect(button(ani, /^Budi, Outgoing call, .* sec$/)).toBeVisible();
  await expect(button(budi, /^Ani, Incoming call, .* sec$/)).toBeVisible();
});

// Ani alone has a window. Budi and Citra act through the server's controls, which makes the moment
// of each answer exact.
callTest('declined, unanswered, busy and missed calls, and their log', async ({ server, join }) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  await server.say(budi, ani, 'Hi');
  await server.say(citra, budi, 'Hi');
  const page = await join(ANI);
  const budiDoes = (action: string, more = {}) =>
    server.control('/person', { id: budi.id, do: action, ...more });
  // Budi has no window to look at, so the newest call is read from the server's own state. Before
  // the first call there is none, the status is undefined, and the poll goes on.
  const ringsAtBudi = () =>
    expect.poll(() => [...server.service.state.calls.byId.values()].at(-1)?.status).toBe('ringing');
  async function callBudi() {
    await press(page, 'New call');
    await press(page, 'Voice call with Budi');
  }
  // Closing the result brings back the log, where the next call can start.
  async function endsWith(text: string) {
    await see(page, text);
    await press(page, 'Close');
  }
  // Once Budi's chat is shown the data has arrived, so the empty log below is a real result and
  // not a page that is still loading.
  await expect(button(page, /^Budi, Hi/)).toBeVisible();
  await openLog(page);
  await expect(page.getByText('No calls yet')).toBeVisible();
  await press(page, 'New call');
  await checkScreen(page, 'call-picker');
  await press(page, 'Voice call with Budi');
  await ringsAtBudi();
  await budiDoes('decline');
  await see(page, 'Call declined');
  // Budi declines at once, so Ani's last press may be less than 500 ms old. Without this pause
  // "Call again" could be taken for the second half of a double tap.
  await page.waitForTimeout(DOUBLE_TAP_MS);
  await press(page, 'Call again');
  await ringsAtBudi();
  // Moves the server's clock by 600 × 1000 = 600,000 ms, the full ringing time, instead of waiting
  // ten minutes. The call must already be ringing, or the jump would pass before it began.
  await server.control('/clock', { addMs: PATIENT_SERVER.callRingSeconds * 1000 });
  await endsWith('No answer');

  // Budi has to be in a call with Citra before Ani tries him. He hangs up afterwards so that he is
  // free to call Ani next.
  await budiDoes('call', { to: citra.id });
  await callBudi();
  await endsWith('On another call');
  await budiDoes('hangUp');

  await budiDoes('call', { to: ani.id });
  await see(page, 'Incoming voice call');
  await budiDoes('hangUp');
  await endsWith('Call canceled');
  // An array of patterns checks both number and order, newest first. Four calls with Budi were
  // made, but the one that met "On another call" has no row, so three remain.
  await expect(button(page, /^Budi, /)).toHaveText([/Missed call/, /No answer/, /Declined/]);
  await checkScreen(page, 'call-log');

  await button(page, /^Budi, Missed call/).click({ button: 'right' });
  await press(page, 'Remove from history');
  await expect(button(page, /^Budi, /)).toHaveCount(2);
  await pressAndConfirm(page, 'Clear call history');
  await expect(page.getByText('No calls yet')).toBeVisible();
});

callTest('a direct call whose line is cut finds a new one', async ({ server, join }) => {
  const [aniUser, budiUser] = await server.seed(ANI, BUDI);
  await server.say(budiUser, aniUser, 'Call me');
  const [ani, budi] = await Promise.all([join(ANI), join(BUDI)]);
  // The line is laid before the call starts, so that the connection is made through it and can be
  // cut later.
  const line = await forwardCall(ani, budi);
  await openChat(ani, 'Budi');
  await press(ani, 'Voice call');
  await press(budi, 'Answer call');
  // Both sides must have a direct connection before the cut. Otherwise the cut would disturb the
  // first set-up and not a running call.
  for (const page of [ani, budi]) await see(page, 'Encrypted · direct');
  // If the new line is slower than the app's grace, the refused fallback lets it keep trying.
  await server.fault({ path: '/v1/calls/*/fallback', status: 503, times: 100 });
  line.cut();
  // Requests without a body are passed over by the optional access. The first offer sets up the
  // call, so a count above one shows that a new connection was tried.
  const offers = async () =>
    (await server.requests()).filter(({ body }) => (body as { kind?: string })?.kind === 'offer');
  await expect.poll(async () => (await offers()).length, { timeout: 60_000 }).toBeGreaterThan(1);
  // Sound alone would not prove the repair, because a call through the room carries sound too. The
  // label shows that the new connection is direct again.
  for (const page of [ani, budi]) {
    await expectReceiving(page, 'audio');
    await see(page, 'Encrypted · direct');
  }
});

callTest('a call that cannot go direct falls back to the room', async ({ server, join }) => {
  const [aniUser, budiUser] = await server.seed(ANI, BUDI);
  await server.say(budiUser, aniUser, 'Call me');
  const [ani, budi] = await Promise.all([join(ANI), join(BUDI)]);
  // Set after both joins, which would put the direct time-out back to 60,000 ms. With 1000 ms the
  // app gives up on a direct connection after about a second.
  await server.control('/limits', { callRelayOnly: 1, callDirectTimeoutMs: 1000 });
  await openChat(ani, 'Budi');
  await press(ani, 'Voice call');
  await press(budi, 'Answer call');
  for (const page of [ani, budi]) {
    await see(page, CLOCK);
    // This label stands where a direct call shows "Encrypted · direct", and so tells which way the
    // media goes.
    await see(page, 'Encrypted in transit');
    await expectReceiving(page, 'audio');
  }
  await checkScreen(ani, 'call-voice');
  await press(ani, 'End call');
  await see(budi, 'Call ended');
  for (const page of [ani, budi]) await expectNothingLeft(page);
});

callTest(
  'a muted voice call gains video and a third person, and survives a reload',
  async ({ server, join }) => {
    const [aniUser, budiUser, citraUser] = await server.seed(ANI, BUDI, CITRA);
    for (const from of [budiUser, citraUser]) await server.say(from, aniUser, 'Hi');
    const [ani, budi] = await Promise.all([join(ANI), join(BUDI)]);
    await openChat(ani, 'Budi');
    await press(ani, 'Voice call');
    await press(budi, 'Answer call');
    await see(ani, 'Encrypted · direct');
    // Muting comes before the camera, so that adding video is shown not to switch the microphone
    // back on. The senders below must be exactly video, without audio.
    await press(ani, 'Mute microphone');
    await press(ani, 'Turn camera on');
    await expectReceiving(budi, 'video');
    // Budi never turned his camera on, so the single picture is Ani's.
    await expect(budi.locator('video')).toHaveCount(1);
    await expect.poll(() => sending(ani)).toEqual(['video']);

    await press(ani, 'More call options');
    await press(ani, 'Add person');
    await press(ani, 'Add person: Citra');
    await see(ani, 'Ringing · 1');
    await server.control('/person', { id: citraUser.id, do: 'decline' });
    await expect(button(ani, 'Ring Citra again')).toBeVisible();
    await checkScreen(ani, 'call-participants');
    await press(ani, 'Close participants');

    // The reload throws away what Budi's page held of the call, so it must find its way back in by
    // itself. Sound is then measured at Ani, because she is muted and only Budi's direction
    // carries any.
    await budi.reload();
    await expect(tile(budi, 'Ani')).toBeVisible();
    await expectReceiving(ani, 'audio');
  },
);

callTest('three in a group call, one of whom is cut off and returns', async ({ server, join }) => {
  // The first person is skipped because Ani creates the group through her own client, and the
  // member list names just the others.
  const [, budiUser, citraUser] = await server.seed(ANI, BUDI, CITRA);
  const group = { kind: 'group', title: 'Trip', memberIds: [budiUser.id, citraUser.id] };
  await (await server.clientOf(ANI)).get('POST /v1/conversations', group);
  const pages = await Promise.all([
    join(ANI),
    join(BUDI, { viewport: WIDE }),
    join(CITRA, { language: 'id', viewport: NARROW }),
  ]);
  const [ani, budi, citra] = pages;
  await press(ani, /^Trip/);
  await press(ani, 'Video call');
  await press(budi, 'Answer call');
  // Budi's answer is enough to start the call, while Citra's place is still shown as ringing.
  await expect(tile(ani, 'Citra, Ringing…')).toBeVisible();
  await screenshot(ani, 'call-group-ringing');
  await press(citra, /^(Jawab|Terima|Angkat)/);
  // With three people in the call, each window must receive two videos, one from each of the
  // others.
  for (const page of pages) await expectReceiving(page, 'video', 2);
  await checkScreen(citra, 'call-group-narrow');
  await screenshot(budi, 'call-group-wide');

  // The refusal comes before the cut. In the other order Budi could be back at once and
  // "Reconnecting…" might never be seen. A hundred refusals outlast his attempts until the count
  // is set to 0.
  await server.control('/room', { user: budiUser.id, do: 'refuse', times: 100 });
  await server.control('/room', { user: budiUser.id, do: 'cut' });
  await see(budi, 'Reconnecting…');
  await expect(tile(ani, 'Budi')).toHaveCount(0);
  await server.control('/room', { user: budiUser.id, do: 'refuse', times: 0 });
  for (const page of pages) await expectReceiving(page, 'audio', 2);

  await press(budi, 'End call');
  await expect(tile(ani, 'Budi')).toHaveCount(0);
  // One person leaving must not end a group call: Ani still gets Citra's video. When Ani leaves as
  // well, Citra's window has to let go of its media too.
  await expectReceiving(ani, 'video');
  await press(ani, 'End call');
  for (const page of pages) await expectNothingLeft(page);
});

callTest('signing out during a call ends it for the other side', async ({ server, join }) => {
  const [aniUser, budiUser] = await server.seed(ANI, BUDI);
  await server.say(budiUser, aniUser, 'Call me');
  const [ani, budi] = await Promise.all([join(ANI, { viewport: WIDE }), join(BUDI)]);
  await openChat(ani, 'Budi');
  await press(ani, 'Voice call');
  await press(budi, 'Answer call');
  await expectReceiving(budi, 'audio');
  await press(ani, 'Minimize call');
  await ani.getByRole('tab', { name: 'Settings' }).click();
  await press(ani, 'Sign out');
  await ani.getByRole('alert').getByRole('button', { name: 'Sign out' }).click();
  await expect(ani.getByLabel('Phone number')).toBeVisible();
  // Read once, without polling: by the time the sign-in form shows, the server must already hold
  // the call as ended. The array also demands that there was exactly one call.
  expect([...server.service.state.calls.byId.values()]).toMatchObject([{ status: 'ended' }]);
  await see(budi, 'Call ended');
  for (const page of [ani, budi]) await expectNothingLeft(page);
});

callTest(
  'nobody is rung while blocked, or after a change of language',
  async ({ server, join }) => {
    const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
    for (const from of [budi, citra]) await server.say(from, ani, 'Hi');
    const { calls } = server.service.state;
    const statuses = () => [...calls.byId.values()].map(({ status }) => status);
    // The block is set before Ani's window opens, so the app starts with it.
    await (await server.clientOf(ANI)).get(`PUT /v1/me/blocks/${citra.id}`);
    const page = await join(ANI, { viewport: WIDE });
    await chatRow(page, 'Citra').click();
    await press(page, 'Voice call');
    await expect(page.getByRole('alert').getByText(/Unblock them to call/)).toBeVisible();
    await press(page, 'OK');

    await openChat(page, 'Budi');
    await press(page, 'Voice call');
    // A single entry proves two things: Budi is being rung, and the attempt to call the blocked
    // Citra left no call on the server.
    await expect.poll(statuses).toEqual(['ringing']);
    await press(page, 'Minimize call');
    await page.getByRole('tab', { name: 'Settings' }).click();
    await page.getByText('Appearance & language').click();
    await page.getByRole('radio', { name: 'Bahasa Indonesia' }).click();
    // The same entry must turn from ringing to cancelled, so that Budi's side does not ring on
    // after the switch.
    await expect.poll(statuses).toEqual(['cancelled']);
  },
);

callTest('the call bar and the tab bar cut no status or number', async ({ server, join }) => {
  const named = (name: string, n: number) => ({ name, phone: `+62812000000${n}` });
  // One very long name and nine single letters make ten people. Their indexes 0 to 9 add one digit
  // each, so the phone numbers have equal length, and ten unread chats give a badge of two digits.
  const names = ['Muhammad Abdurrahman Wahid', ...'BCDEFGHIJ'];
  const [ani, ...others] = await server.seed(ANI, ...names.map(named));
  for (const from of others) await server.say(from, ani, 'Call me');
  const page = await join(ANI, { viewport: NARROW });
  await openLog(page);
  await press(page, 'New call');
  await press(page, `Voice call with ${names[0]}`);
  await press(page, 'Minimize call');
  const status = button(page, /^Back to call/).getByText('Calling…');
  // Text that is cut off is wider inside than its box, so the difference must be 0. The check is
  // soft, so the badge below is measured even when this one fails.
  expect.soft(await status.evaluate((line) => line.scrollWidth - line.clientWidth)).toBe(0);
  const unread = page.getByRole('tab', { name: /^Chats/ }).getByText('10');
  expect.soft((await unread.boundingBox())?.height, 'one line').toBeLessThan(20);
});

// Uses the plain test without `join`, because nobody signs in. The page gets a clock that the test
// can move.
test('the demo plays a call without a server', async ({ openApp, server }) => {
  const page = await openApp(undefined, { viewport: WIDE, theme: 'dark', hasClock: true });
  await enterDemo(page, server);
  await openLog(page);
  await checkScreen(page, 'call-log-demo');
  await button(page, /^Call Bagas/)
    .first()
    .click();
  await see(page, 'Demo call');
  await press(page, 'Mute microphone');
  await see(page, 'Muted');
  // "Call again" appears under the second tap.
  await withinAMoment(page, async () => {
    // The first click ends the call and the second lands where "Call again" has appeared. That one
    // must be ignored; after the clock has moved 500 ms, a press there counts.
    await button(page, 'End call').dblclick();
    await see(page, 'Call ended');
    await page.clock.runFor(DOUBLE_TAP_MS);
    await press(page, 'Call again');
  });
  await see(page, CLOCK);
  // Escape must not end the call, since "End call" is still there to be pressed. After that no bar
  // may offer a way back.
  await page.keyboard.press('Escape');
  await press(page, 'End call');
  await expect(button(page, /^Back to call/)).toHaveCount(0);
  expect((await server.requests()).filter(({ path }) => path.startsWith('/v1/calls'))).toEqual([]);
});
