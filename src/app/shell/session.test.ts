/*
 * Runs the session against an in-process server and checks how it starts, signs in, changes
 * account and signs out. Each test prepares a stored sign-in with one client and then opens a
 * phone on that store with another, as after a restart. What the session asks of its surroundings
 * is noted in `steps`, so that both the calls and their order can be compared. Fake timers cover
 * the waits for a locked store and a silent server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SessionStore } from '#/net/auth/sessionState';
import { createService, type Service } from '#server/handler';
import { headlessClient, memorySessionStore, serveAt } from '#test/headlessClient';
import { createSession, type SessionOptions } from './session';

const ADDRESS = 'http://session.test';
const ANI = '+628111000001';
const BUDI = '+628111000002';
const defaultProfile = { name: 'Somebody', username: 'somebody', hue: 250 };

let service: Service;
let ends: (() => void)[];
beforeEach(() => {
  service = createService();
  serveAt(ADDRESS, service);
  ends = [];
});
// The sessions stop before the service they talk to closes, and real timers come back even if a
// test failed while they were fake.
afterEach(() => {
  for (const end of ends) end();
  service.close();
  vi.useRealTimers();
});

/**
 * Without a name the account exists but its sign-up is unfinished, which is the case that leads to
 * `needsName`.
 */
async function signedUp(phone: string, name?: string) {
  const store = memorySessionStore();
  const client = headlessClient(ADDRESS, { store });
  const { id } = await client.signIn(phone);
  if (name) await client.auth.setName(name);
  return { store, id };
}

/** The session of a phone on the store of an earlier run. */
function phone(store: SessionStore = memorySessionStore(), options: Partial<SessionOptions> = {}) {
  const { auth, signIn } = headlessClient(ADDRESS, { store });
  const steps: string[] = [];
  const note = (step: string) => () => void steps.push(step);
  const session = createSession({
    auth,
    defaultProfile,
    resetClients: note('clients'),
    clearMediaCache: async () => void steps.push('media cache'),
    leaveServer: [],
    onReset: note('reset'),
    ...options,
  });
  ends.push(session.start());
  const state = () => session.state.get();
  // For tests on real time: waits until the stored sign-in has been read and the phase is known.
  const settled = () => vi.waitFor(() => expect(state().phase).not.toBe('loading'));
  return { auth, session, signIn, state, settled, steps };
}

test('a stored sign-in opens the app, or goes on at the missing name', async () => {
  const { store, id } = await signedUp(ANI, 'Ani');
  const named = phone(store);
  await named.settled();
  expect(named.state()).toMatchObject({ phase: 'ready', userId: id, contact: ANI });
  expect(named.state().profile.name).toBe('Ani');

  const nameless = phone((await signedUp(BUDI)).store);
  await nameless.settled();
  expect(nameless.state()).toMatchObject({ phase: 'auth', needsName: true });
  nameless.session.finishSignIn('Budi');
  expect(nameless.state()).toMatchObject({ phase: 'ready', needsName: false });
  expect(nameless.state().profile.name).toBe('Budi');
  // Neither start resets anything or clears the media cache.
  expect([...named.steps, ...nameless.steps]).toEqual([]);
});

// An empty store leads to sign-in at once and clears the media cache. Two failures cost 2000 ms
// and the app still opens. With six the session gives up after 5000 ms and shows sign-in, but it
// keeps the media cache, since it never learned that nobody is signed in.
test.each([
  { failures: 0, isSignedIn: false, phase: 'auth', afterMs: 0, steps: ['media cache'] },
  { failures: 2, isSignedIn: true, phase: 'ready', afterMs: 2000, steps: [] },
  { failures: 6, isSignedIn: true, phase: 'auth', afterMs: 5000, steps: [] },
])('a store that fails $failures times: "$phase" after $afterMs ms', async (one) => {
  const { store } = await signedUp(ANI, 'Ani');
  let { failures } = one;
  vi.useFakeTimers();
  const { state, steps } = phone({
    ...store,
    async get() {
      // Counts down per read: with 2 failures the first two reads throw and the third gives the
      // stored text.
      if (failures-- > 0) throw new Error('locked');
      return one.isSignedIn ? store.text : null;
    },
  });
  if (one.afterMs > 0) {
    // Still loading one millisecond before the limit, and decided with the next one, so the wait
    // is exact.
    await vi.advanceTimersByTimeAsync(one.afterMs - 1);
    expect(state().phase).toBe('loading');
  }
  await vi.advanceTimersByTimeAsync(1);
  expect(state().phase).toBe(one.phase);
  expect(steps).toEqual(one.steps);
});

test('signing in shows the app only when the sign-in screen is done', async () => {
  const { session, signIn, settled, state } = phone();
  await settled();
  const { signInRun } = state();
  // Nobody has signed in yet, so finishing can't open the app. It starts the sign-in screen over,
  // which shows as signInRun + 1.
  session.finishSignIn('nobody');
  expect(state()).toMatchObject({ phase: 'auth', signInRun: signInRun + 1 });
  const { id } = await signIn(ANI);
  // The user id is there already, but the phase waits for finishSignIn, and the screen isn't
  // started over.
  expect(state()).toMatchObject({ phase: 'auth', userId: id, signInRun: signInRun + 1 });
  session.finishSignIn('Ani');
  expect(state()).toMatchObject({ phase: 'ready', profile: { name: 'Ani' } });
});

test('another account takes over with its own name, and nothing of the first stays', async () => {
  await signedUp(BUDI, 'Budi');
  const { signIn, settled, state, steps } = phone((await signedUp(ANI, 'Ani')).store);
  await settled();
  // Signing in over an account that is ready needs no finishSignIn: the phase is 'ready' directly
  // afterwards.
  const { id } = await signIn(BUDI);
  expect(state()).toMatchObject({ phase: 'ready', userId: id, contact: BUDI });
  expect(state().profile).toMatchObject({ name: 'Budi', username: '' });
  // The clients before everything that is made for the new account.
  expect(steps).toEqual(['clients', 'reset']);
});

test('signing in again after the stored sign-in vanished does not start that screen over', async () => {
  const { store } = await signedUp(ANI, 'Ani');
  const { auth, session, settled, signIn, state } = phone(store);
  await settled();
  store.text = null;
  // The stored text was removed behind the client's back, and the recheck is what makes the
  // session notice.
  await auth.recheck();
  expect(state()).toMatchObject({ phase: 'auth', userId: undefined });
  // Read after the loss of the sign-in, so the comparison below covers just the new sign-in.
  const { signInRun } = state();
  await signIn(ANI);
  expect(state()).toMatchObject({ phase: 'auth', signInRun });
  session.finishSignIn('Ani');
  expect(state().phase).toBe('ready');
});

test('signing out waits four seconds for a silent server and no longer', async () => {
  const { store } = await signedUp(ANI, 'Ani');
  // One step never settles and the other rejects. Neither may keep the user from signing out.
  const leaveServer = [() => new Promise(() => {}), () => Promise.reject(new Error('no'))];
  const { session, settled, state, steps } = phone(store, { leaveServer });
  await settled();
  // The logout request itself would take a minute, far beyond the four seconds.
  await service.control('/fault', { path: '/v1/auth/logout', delayMs: 60_000 });
  vi.useFakeTimers();
  const signOut = session.signOut();
  await vi.advanceTimersByTimeAsync(3999);
  expect(state().phase).toBe('ready');
  await vi.advanceTimersByTimeAsync(1);
  // The wait is over, so the rest of signing out can finish on real time.
  vi.useRealTimers();
  await signOut;
  expect(state()).toMatchObject({ phase: 'auth', userId: undefined, contact: undefined });
  expect(state().profile).toBe(defaultProfile);
  // The opposite order to a change of account, where the clients are reset first.
  expect(steps).toEqual(['reset', 'clients']);
  expect(store.text).toBeNull();
});

test('pressing "Sign out" again meanwhile does not sign out the next account', async () => {
  const { store } = await signedUp(ANI, 'Ani');
  const silent = () => new Promise(() => {});
  const { session, signIn, settled, state } = phone(store, { leaveServer: [silent] });
  await settled();
  vi.useFakeTimers();
  const first = session.signOut();
  await vi.advanceTimersByTimeAsync(3000);
  // The second press comes at 3000 ms and the first sign-out ends at 4000 ms. A wait of its own
  // would end at 7000 ms, when Budi is already signed in.
  void session.signOut();
  await vi.advanceTimersByTimeAsync(1000);
  await first;
  const { id } = await signIn(BUDI);
  // Moves on to 8000 ms, past the point where a second sign-out would have struck.
  await vi.advanceTimersByTimeAsync(4000);
  expect(state().userId).toBe(id);
});
