/*
 * Exercises the session state over an in-memory store, then the remember-me rule of `sessionStore`
 * over the platform's secure store. The state tests start from a saved session and interleave or
 * break store calls. The last test depends on its order of calls, because each step changes what
 * the next read waits for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { secureStore } from '#/platform/secureStore';
import { memorySessionStore } from '#test/headlessClient';
import { createSessionState } from './sessionState';
import { rememberPrefOf, sessionStore } from './sessionStore';
import type { StoredSession } from './tokens';

afterEach(() => {
  vi.restoreAllMocks();
});

const session = (refreshToken: string): StoredSession => ({
  accessToken: 'a',
  refreshToken,
  expiresAt: 0,
  user: { id: 'u1' },
});

async function signedIn() {
  const store = memorySessionStore();
  const state = createSessionState(store);
  await state.save(session('first'), true);
  return { store, state };
}

test('a change of the user keeps the tokens that were renewed at the same moment', async () => {
  const { store, state } = await signedIn();
  // `updateUser` pauses at its `load`, so `save` puts 'second' in memory first; the new name is
  // then merged into that session.
  await Promise.all([
    state.updateUser(state.session().signal, () => ({ id: 'u1', name: 'Ani' })),
    state.save(session('second'), false),
  ]);
  expect(JSON.parse(store.text ?? '')).toMatchObject({
    refreshToken: 'second',
    user: { name: 'Ani' },
  });
});

test('nobody looks signed out while the store is read again', async () => {
  const { store, state } = await signedIn();
  store.get = () => Promise.reject(new Error('locked'));
  expect(await Promise.all([state.reload(), state.load()])).toEqual([
    session('first'),
    session('first'),
  ]);
});

test('a saved name that is no text is not used, because it would crash every start', async () => {
  const { store } = await signedIn();
  store.text = JSON.stringify({ ...session('first'), user: { id: 'u1', name: {} } });
  // A new state has nothing cached, so `load` has to parse the altered text.
  expect((await createSessionState(store).load())?.user.name).toBeUndefined();
});

test('a user who is not remembered is signed out at the next start, not before', async () => {
  await rememberPrefOf('').set(false);
  const run = sessionStore('');
  expect(await run.get()).toBeNull();
  vi.spyOn(secureStore, 'set').mockRejectedValueOnce(new Error('full'));
  await expect(run.set('first', true)).rejects.toThrow('full');
  // The failed sign-in removed the gate, so this renewal becomes the gate. Otherwise the next read
  // would repeat the remember-me check and delete it.
  await run.set('renewed', false);
  expect(await run.get()).toBe('renewed');
  expect(await sessionStore('').get()).toBeNull();
});
