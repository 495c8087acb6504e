/*
 * Moves chat history from one phone to another, and from a group member to somebody who joined
 * later, and checks who must agree and what happens on a refusal, a stop or a failure. In the
 * transfer tests startPhones sets up both phones, and its ask function links them by typing the
 * new phone's code on the old one. The tests then compare what the phones show with the server's
 * record of the transfer. Held answers and injected faults stop a transfer at a chosen moment.
 */
import { expect, test } from 'vitest';
import { localAuthentication } from '../native/localAuthentication';
import { createWorld } from '../world';

/**
 * Four groups with a dash and one without make five groups of five, 29 characters in all.
 */
const CODE = /^([0-9A-Z]{5}-){4}[0-9A-Z]{5}$/;
const PIN = '192837';
const RESTORED = 'Restored. Messages: 1, attachments: 0.';

/** An old phone that has the only copy of a message, and a new phone of the same account. */
async function startPhones() {
  const world = createWorld();
  const old = await world.signUp('Ani');
  await world.sayOnDevice(await world.addUser('Budi'), old, 'Lunch?');
  // The new phone starts only after the message was delivered to the old one, and signs in with
  // the same number. The verification code is read from the server's state.
  const fresh = await world.startPhone();
  await fresh.type('Phone number', old.phoneNumber);
  await fresh.press('Send code');
  await fresh.type('Verification code', world.service.state.code);
  await fresh.press(/^Budi/);

  /** Resolves to the server's record of the request once its code is typed on the old phone. */
  async function ask() {
    await fresh.press('Get it from another device');
    await fresh.press('Ask for history');
    // Until the code is on the screen find gives undefined, which keeps the wait going. After that
    // the name itself is the result.
    const code = await fresh.waitFor(() => fresh.names().find((name) => CODE.test(name)));
    await old.type('Type the code shown on that device', code);
    // A Map keeps the order of insertion, so the last value is the newest request, also when a
    // test asks twice. Tests read the state of this object later, so it has to be the server's own
    // record and not a copy.
    return [...world.service.state.history.transfers.values()].at(-1)!;
  }
  return { world, old, fresh, ask };
}

test('with the app lock on, history leaves a phone only after the device check', async () => {
  const { old, fresh, ask } = await startPhones();
  await old.press('Settings');
  await old.press('Security');
  await old.press('As soon as it is left');
  // Both steps take the same PIN. Waiting for the step's title and for 0 digits keeps the digits
  // of the second round from landing in the first.
  for (const step of ['Create a PIN', 'Enter it again']) {
    await old.see(step);
    await old.see('0 of 6 digits entered');
    for (const digit of PIN) await old.press(digit);
    await old.seeNo(step);
  }
  await old.see('Change PIN');
  // The alert about the new device would cover the request, but only if the check for it is due.
  await old.press('New sign-in alerts');
  const transfer = await ask();

  const checks = () => old.calls('ExpoLocalAuthentication.authenticateAsync').length;
  async function sendAndAnswer(passes: boolean) {
    // The executor of a Promise runs at once, so this placeholder is replaced by the real resolver
    // before anything can call it. Until then the device check stays open, which gives the test
    // time to look at the transfer.
    let answer = (_passes: boolean) => {};
    old.native(localAuthentication).passes = new Promise((resolve) => {
      answer = resolve;
    });
    // Counted before the press, so that the second round waits for its own check and isn't
    // satisfied by the one from the first round.
    const before = checks();
    await old.press('Send history');
    await old.waitFor(() => checks() > before, 'the device check');
    expect(transfer.state).toBe('asked');
    // The system's screen lock covers the app, which must not lock itself because of that.
    old.setAppState('background');
    old.setAppState('active');
    answer(passes);
  }
  // The refusal is proved by the next call: it expects the state to be asked still while its own
  // check is open, which would fail if the first round had sent anything.
  await sendAndAnswer(false);
  await sendAndAnswer(true);
  await old.see(/^Sent: 1 message,/);
  await fresh.see(RESTORED);
  fresh.back();
  await fresh.see(/^Lunch/);
});

test('a receive stops only when that is confirmed while it still runs', async () => {
  const { world, old, fresh, ask } = await startPhones();
  async function startReceiving() {
    const transfer = await ask();
    // Only the download of part 0 is held. The old phone can finish sending while the new one
    // stays at saving, until the test calls release.
    const release = world.holdAnswer(`GET /v1/history-transfers/${transfer.id}/parts/0`);
    await old.press('Send history');
    await old.see(/^Sent: 1 message,/);
    old.back();
    await fresh.see(/^Saving…/);
    fresh.back();
    await fresh.see('Stop saving the history?');
    return { transfer, release };
  }

  const stopped = await startReceiving();
  // The first Cancel closes the question and the receive goes on. The second one, on the page
  // behind it, asks again, and Stop then ends the receive.
  await fresh.press('Cancel');
  await fresh.seeNo('Stop saving the history?');
  await fresh.press('Cancel');
  await fresh.press('Stop');
  await fresh.seeNo(/^Saving…/);
  await fresh.waitFor(() => stopped.transfer.state === 'cancelled');
  // The answer is let go only after the server knows of the cancellation, so it comes too late to
  // complete this transfer.
  stopped.release();

  const finished = await startReceiving();
  finished.release();
  // The question still covers the page, so the result is looked for among what is mounted. Stop is
  // pressed after the receive has ended, and must leave the transfer done.
  await fresh.waitFor(() => fresh.hasMounted(RESTORED));
  await fresh.press('Stop');
  await fresh.press('Close');
  expect(finished.transfer.state).toBe('done');
  await fresh.see(/^Lunch/);
  // Two receives ran, one stopped and one finished, and each hold on the screen must be let go
  // again. The check for more than 0 keeps the comparison from passing with no calls at all.
  const held = fresh.calls('ExpoKeepAwake.activate').length;
  expect(held).toBeGreaterThan(0);
  await fresh.waitFor(() => fresh.calls('ExpoKeepAwake.deactivate').length === held);
});

test('an interrupted download goes on with the same request', async () => {
  const { world, old, fresh, ask } = await startPhones();
  const transfer = await ask();
  // The wait is longer than the download may take, so it fails at once.
  const path = `/v1/history-transfers/${transfer.id}/parts/0`;
  // The path needs the id of the request, so the fault comes after ask, and before the sending
  // that lets the download start.
  await world.control('/fault', { method: 'GET', path, status: 429, retryAfter: 600 });
  await old.press('Send history');
  await fresh.see(/^Fetching was interrupted/);
  // No new code is typed here, so the retry has to complete the request that both phones already
  // agreed on.
  await fresh.press('Try again');
  await fresh.see(RESTORED);
});

test("a new member declines a group's history, and takes it when it is shared again", async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.signUp('Budi');
  const group = { kind: 'group', title: 'Club', memberIds: [] };
  const address = `/v1/conversations/${(await ani.request('POST /v1/conversations', group)).id}`;
  // Sent before Budi is a member, so he can get this message only through shared history.
  await ani.request(`POST ${address}/messages`, { id: 'm1', body: 'Dues are 50' });
  await ani.press(/^Club/);
  await ani.press('Conversation menu');
  await ani.press('Conversation settings');
  await ani.press('New members may be given history');
  await ani.request(`POST ${address}/members`, { userIds: [budi.id] });
  // Leaves Ani back in the group and Budi in the same group on his phone, where the offer is
  // shown. It is called twice, so it must also work after an offer was declined.
  async function shareAndOpen() {
    await ani.press('Share history with a new member');
    await ani.press(/^Budi/);
    await ani.press('Share');
    await ani.see(/^Shared: 1 message\./);
    ani.back();
    await budi.press(/^Club/);
  }

  await shareAndOpen();
  // The star stands for the id of the share, which the test doesn't know. The first Decline meets
  // the error, and pressing it again must succeed.
  await world.control('/fault', { method: 'DELETE', path: '/v1/history-shares/*', status: 500 });
  await budi.press('Decline');
  await budi.see(/^That failed/);
  await budi.press('Decline');
  // One pattern covers three texts, so the offer, the error message and a history entry must all
  // be absent.
  await budi.seeNo(/from before you joined|^That failed|^History from/);
  expect(await budi.request('GET /v1/history-shares')).toEqual({ shares: [] });
  budi.back();

  await shareAndOpen();
  await budi.press('Get them');
  await budi.press(/^History from Ani/);
  await budi.see('Dues are 50');
});
