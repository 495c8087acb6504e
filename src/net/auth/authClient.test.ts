/*
 * Exercises the sign-in client against a service created in the same process, with a new service
 * for each test. Most tests start from `restarted`, which leaves a stored sign-in whose token is
 * due for renewal, so the next call that needs a token triggers a refresh. Faults, expired tokens
 * and maintenance are set through `service.control`, and the service's log shows how many requests
 * really arrived. Tests of waiting times usually fake only `Date`, which lets them jump ahead
 * while real timers keep the requests running.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createService, type Service } from '#server/handler';
import { deferred } from '#test/deferred';
import { headlessClient, memorySessionStore, serveAt } from '#test/headlessClient';
import { TwoStepRequired } from './signInErrors';

const BASE = 'http://auth.test';
const PHONE = '+62811000001';
let service: Service;

beforeEach(() => {
  service = createService();
  serveAt(BASE, service);
});
// A faked clock would otherwise carry over into the next test.
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

interface Logged {
  method: string;
  path: string;
  status?: number;
}
/**
 * Counts requests from all clients of the test together, so a second client on the same store
 * can't renew unnoticed.
 */
const askedFor = async (path: string) =>
  ((await service.control('/log')) as Logged[]).filter((one) => one.path === path);

/** Makes the stored access token look expired. */
function age(store: ReturnType<typeof memorySessionStore>) {
  // Only the expiry changes, so the refresh token stays usable. With a frozen clock the token ends
  // exactly 30 seconds ahead, and that limit itself must already count as due for renewal.
  const session = JSON.parse(store.text ?? '');
  store.text = JSON.stringify({ ...session, expiresAt: Date.now() + 30_000 });
}

/** The same device after a restart, its token about to end. */
async function restarted() {
  const store = memorySessionStore();
  const user = await headlessClient(BASE, { store }).signIn(PHONE);
  // Has to happen before the new client first reads the store, or it would find a token that is
  // still fresh.
  age(store);
  return { store, user, client: headlessClient(BASE, { store }) };
}

// Both calls start before either has a new token, so the second must join the renewal already
// running instead of sending its own.
test('two callers that need a new token cause one renewal', async () => {
  const { store, client } = await restarted();
  const [a, b] = await Promise.all([client.auth.getAccessToken(), client.chat.list()]);
  expect(a).toBe(JSON.parse(store.text ?? '').accessToken);
  expect(b).toEqual([]);
  expect(await askedFor('/v1/auth/refresh')).toHaveLength(1);
});

test('a refused token is renewed once in 20 seconds, and the request still fails', async () => {
  const client = headlessClient(BASE);
  await client.signIn(PHONE);
  // The service now refuses the token while the client still thinks it is fresh, so only the
  // refusal can lead to a renewal.
  await service.control('/tokens', { user: PHONE, expire: 'access' });
  const first = await Promise.allSettled([client.chat.list(), client.chat.gone()]);
  expect(first.map((one) => one.status)).toEqual(['rejected', 'rejected']);
  // The renewal runs in the background after the refusal, hence the polling. Both refused requests
  // ask for one, but the second falls within the 20-second gap, which leaves a single refresh in
  // the log.
  await vi.waitFor(async () => expect(await client.chat.list()).toEqual([]));
  expect(await askedFor('/v1/auth/refresh')).toHaveLength(1);
});

// The last column lists the waits in seconds after each failure. They double from 2 in both cases,
// but stop at 5 for a lost connection and at 60 for a server error.
test.each([
  ['a lost connection', { lose: true }, 'NetworkError', [2, 4, 5, 5, 5, 5, 5]],
  [
    'a server in trouble',
    { status: 503, code: 'unavailable' },
    'ApiError',
    [2, 4, 8, 16, 32, 60, 60],
  ],
])('%s is retried with back-off, also across a restart', async (_, fault, name, expected) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { store, client } = await restarted();
  await service.control('/fault', { path: '/v1/auth/refresh', times: 99, ...fault });
  const waits: number[] = [];
  for (let n = 0; n < 7; n++) {
    await expect(client.auth.getAccessToken()).rejects.toMatchObject({ name });
    const { until } = JSON.parse(store.text ?? '').refreshRetry.wait;
    waits.push((until - Date.now()) / 1000);
    // A new client on the same store stands for a restart. It must find the wait there and refuse
    // without asking the server; in the third round of the 503 case it reports `retryAfter` 8.
    await expect(headlessClient(BASE, { store }).auth.getAccessToken()).rejects.toMatchObject({
      status: 503,
      code: 'unavailable',
      message: 'session refresh is waiting',
      retryAfter: Math.ceil(waits[n] ?? 0),
    });
    await expect(client.chat.list()).rejects.toMatchObject({ name });
    // Jumps exactly to the end of the wait, where the next attempt must be allowed again.
    vi.setSystemTime(until);
  }
  expect(waits).toEqual(expected);
  // Seven rounds give seven refreshes, so neither the restarted client nor `chat.list` sent one
  // during a wait.
  expect(await askedFor('/v1/auth/refresh')).toHaveLength(7);
});

test('a back-off ends with the maintenance that caused it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { store, client } = await restarted();
  await service.control('/maintenance', { on: true });
  for (let n = 0; n < 6; n++) {
    await expect(client.auth.getAccessToken()).rejects.toMatchObject({ status: 503 });
    // The clock moves after the first five failures only. The waits of 2, 4, 8, 16 and 32 seconds
    // are over by then, and the sixth, of 60, is still running below.
    if (n < 5) vi.setSystemTime(JSON.parse(store.text ?? '').refreshRetry.wait.until);
  }
  await expect(client.auth.getAccessToken()).rejects.toMatchObject({ retryAfter: 60 });
  await service.control('/maintenance', { on: false });
  // This request needs no token, so it gets through during the back-off. Its success has to end
  // the wait, as the clock is not moved before the next call.
  await client.auth.channels();
  expect(await client.chat.list()).toEqual([]);
});

test('correcting a clock that was ahead does not block the refresh', async () => {
  const { store, client } = await restarted();
  const today = Date.now();
  const ahead = today + 300 * 86_400_000;
  vi.useFakeTimers({ toFake: ['Date'], now: ahead });
  await service.control('/fault', { path: '/v1/auth/refresh', times: 1, lose: true });
  await expect(client.auth.getAccessToken()).rejects.toMatchObject({ name: 'NetworkError' });
  // The stored wait now ends about 300 days ahead, though it was meant to last seconds. The token
  // has run out as well, so getting one takes a real refresh.
  vi.setSystemTime(today + 60_000);
  const { auth } = headlessClient(BASE, { store });
  expect(await auth.getAccessToken()).toBeTruthy();

  const before = (await askedFor('/v1/auth/refresh')).length;
  // The same for the gap between rechecks: the first call sets it with the clock ahead, and the
  // second, back in the present, must not wait for it. Hence two more refreshes.
  for (const time of [ahead, today + 120_000]) {
    vi.setSystemTime(time);
    await auth.recheck();
  }
  expect(await askedFor('/v1/auth/refresh')).toHaveLength(before + 2);
});

test('only a clear refusal signs out', async () => {
  const { store, client } = await restarted();
  await service.control('/fault', {
    path: '/v1/auth/refresh',
    times: 1,
    status: 403,
    code: 'forbidden',
  });
  await expect(client.auth.getAccessToken()).rejects.toMatchObject({ status: 403 });
  // A 403 from the refresh leaves the sign-in stored, together with a note to try again.
  expect(store.text).toContain('"refreshRetry"');

  const other = await restarted();
  const users: unknown[] = [];
  other.client.auth.onChange((user) => users.push(user));
  await service.control('/tokens', { user: PHONE, expire: 'refresh' });
  expect(await other.client.auth.getAccessToken()).toBeNull();
  expect(other.store.text).toBeNull();
  // A single null also shows that reading the stored user for the first time is not reported as a
  // change.
  expect(users).toEqual([null]);
});

test('a refused renewal does not look like the loss of a chat', async () => {
  const { client } = await restarted();
  // Passed on as it is, this 404 could be taken for the answer about the chat itself. The caller
  // must see a 503 instead.
  await service.control('/fault', { path: '/v1/auth/refresh', times: 1, status: 404 });
  const unavailable = { status: 503, code: 'unavailable' };
  await expect(client.chat.conversation('c1')).rejects.toMatchObject(unavailable);
  // The next request waits for the renewal.
  await expect(client.chat.conversation('c1')).rejects.toMatchObject(unavailable);
});

test('a failed write of the sign-in does not sign the user out at the next renewal', async () => {
  const { store, client } = await restarted();
  const set = store.set;
  store.set = () => Promise.reject(new Error('full'));
  // Once the new token has been used, the server rejects the old pair, which the store still holds.
  await client.chat.list();
  store.set = set;
  // Moves on until the token held in memory is due as well. The client must renew with the pair it
  // holds in memory: with the old one from the store it would be refused, and the result would be
  // null.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 880_000 });
  const renewed = await client.auth.getAccessToken();
  expect(renewed).toBeTruthy();
  expect(store.text).toContain(renewed);
});

test('a secure store that hangs does not hold up a renewed token', async () => {
  const { store, client } = await restarted();
  store.set = () => new Promise(() => {});
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let token: string | null = null;
  // Not awaited, because the faked timers move only in the loop below and waiting here would never
  // end. The token has to arrive within those ten seconds although the write never finishes.
  void client.auth.getAccessToken().then((renewed) => {
    token = renewed;
  });
  for (let second = 0; second < 10; second++) await vi.advanceTimersByTimeAsync(1000);
  expect(token).toBeTruthy();
});

test('another sign-in ends the work of the one before, even of the same user', async () => {
  const client = headlessClient(BASE);
  const user = await client.signIn(PHONE);
  const before = client.auth.session();
  const view = client.chat.sendSession(user.id);
  // The delay keeps the list request under way while the second sign-in happens.
  await service.control('/fault', { path: '/v1/conversations', times: 1, delayMs: 50 });
  const running = client.chat.list();
  // Marks the rejection as handled, since it can come before the expectation further down is
  // attached.
  running.catch(() => {});
  let ends = 0;
  client.auth.onSessionEnd(() => {
    ends += 1;
  });
  await client.signIn(PHONE);
  expect(before.signal.aborted).toBe(true);
  expect(view.signal.aborted).toBe(true);
  expect(ends).toBe(1);
  await expect(running).rejects.toMatchObject({ name: 'AbortError' });
  await expect(view.read('c1', 1)).rejects.toThrow('account operation cancelled');
  expect(() => client.chat.sendSession('somebody').check()).toThrow('account operation cancelled');
  expect(await client.chat.list()).toEqual([]);
});

test('tokens refreshed after a sign-out are revoked, not stored', async () => {
  const { store, client } = await restarted();
  await service.control('/fault', { path: '/v1/auth/refresh', delayMs: 50 });
  const late = client.auth.getAccessToken();
  // Waits until the stored sign-in has been read, so that the late refresh belongs to the first
  // account and not to the one that signs in next.
  await client.auth.user();
  const next = await client.signIn('budi@example.org');
  expect(await late).toBeNull();
  // The caller gets its null without waiting for the revocation, so the log is polled for it.
  await vi.waitFor(async () => expect(await askedFor('/v1/auth/logout')).toHaveLength(1));
  expect(JSON.parse(store.text ?? '').user).toEqual(next);
  expect(await client.chat.list()).toEqual([]);
});

test('the account and its contacts', async () => {
  const { store, client } = await restarted();
  const told: (string | undefined)[] = [];
  client.auth.onChange((user) => told.push(user?.name ?? user?.email));
  await client.auth.setName('Ani');
  expect((await client.auth.me()).name).toBe('Ani');
  await client.auth.requestLink('ani@example.org');
  const linked = await client.auth.verifyLink('ani@example.org', '123456');
  expect(linked).toMatchObject({ name: 'Ani', phone: PHONE, email: 'ani@example.org' });
  expect(JSON.parse(store.text ?? '').user).toEqual(linked);
  expect(await client.auth.sessions()).toHaveLength(1);

  await client.auth.setTwoStep('long enough');
  await client.auth.logout();
  expect(await client.auth.user()).toBeNull();
  // Signed out, `setProfile` fails while `setName` below just does nothing.
  await expect(client.auth.setProfile({ bio: 'x' })).rejects.toMatchObject({
    code: 'unauthorized',
  });
  expect(await client.auth.setName('nobody')).toBeUndefined();

  // The error is caught as a value because its ticket is needed to finish signing in. Until then
  // nobody may count as signed in.
  const refused = await client.signIn(PHONE).catch((error) => error);
  expect(refused).toBeInstanceOf(TwoStepRequired);
  expect(await client.auth.user()).toBeNull();
  const back = await client.auth.verifyTwoStep(refused.ticket, 'long enough');
  expect(back.name).toBe('Ani');
  await expect(client.auth.deleteAccount('wrong')).rejects.toMatchObject({
    code: 'wrong_password',
  });
  expect(await client.auth.user()).toMatchObject({ name: 'Ani' });
});

test('a slow read of the account does not undo a change that overtook it', async () => {
  const { auth } = (await restarted()).client;
  // Renews the token first. Otherwise the refresh would use up the one mocked call below, and `me`
  // would not be held back.
  await auth.getAccessToken();
  const { handle } = service;
  const [answered, delivered] = [deferred(), deferred()];
  vi.spyOn(service, 'handle').mockImplementationOnce(async (request) => {
    // The answer is made before `setProfile` runs, so it really holds the old account, and is then
    // kept back until the change has been stored. When it arrives, the client's change count has
    // gone from 0 to 1.
    const response = await handle(request);
    answered.resolve();
    await delivered.promise;
    return response;
  });
  const reading = auth.me();
  await answered.promise;
  await auth.setProfile({ username: 'ani_w' });
  delivered.resolve();
  expect(await reading).toMatchObject({ username: 'ani_w' });
  expect(await auth.user()).toMatchObject({ username: 'ani_w' });
});

test('an unresponsive store is not treated as empty', async () => {
  const { store } = await restarted();
  const get = store.get;
  store.get = () => Promise.reject(new Error('locked'));
  const { auth } = headlessClient(BASE, { store });
  expect(await auth.user()).toBeNull();
  expect(auth.storageUnread()).toBe(true);
  // The same client must read the store again once it answers, instead of remembering the earlier
  // null as signed out.
  store.get = get;
  expect(await auth.user()).toMatchObject({ phone: PHONE });
  expect(auth.storageUnread()).toBe(false);
});
