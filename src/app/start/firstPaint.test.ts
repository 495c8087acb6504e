/*
 * Checks when the splash may go, one table row per start state: the row's fields replace those of
 * `START`, and the flag says whether `onPainted` must be called. The stores are filled by hand,
 * `whenPainted` subscribes to them, and the changes made after that set off its check.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from '#/base/store';
import { type PaintSources, whenPainted } from './firstPaint';

const START = {
  phase: 'ready',
  isChecked: true,
  waitingId: '',
  rows: 0,
  live: false,
  offline: false,
};

test.each<[string, Partial<typeof START>, boolean]>([
  ['the sign-in screen', { phase: 'auth', isChecked: false }, true],
  ['a stored list', { rows: 1 }, true],
  ['an account without chats', { live: true }, true],
  ['no server at the first start', { offline: true }, true],
  ['nothing yet', {}, false],
  ['a sign-in that is still being read', { phase: 'loading', rows: 1 }, false],
  ['a list, but perhaps a tap started the app', { rows: 1, isChecked: false }, false],
  ['a list without the tapped chat', { rows: 1, live: true, waitingId: 'c1' }, false],
  ['a tapped chat that cannot come', { offline: true, waitingId: 'c1' }, true],
])('the splash and %s', async (_, part, goes) => {
  const { phase, isChecked, waitingId, rows, live, offline } = { ...START, ...part };
  const session = { state: createStore({ phase: 'loading' }) };
  const taps = { state: createStore({ isChecked, waitingId }) };
  const engine = { snapshot: () => ({ live, offline }), subscribe: () => () => {} };
  const chats = createStore(Array(rows).fill({}));
  const onPainted = vi.fn();
  // An account exists only in the 'ready' phase, so the case with phase 'loading' and one stored
  // row is decided by the phase alone.
  const account = createStore(phase === 'ready' ? { engine, chats } : undefined);
  whenPainted({ session, taps, account } as unknown as PaintSources, onPainted);
  session.state.set({ phase });
  chats.set([...chats.get()]);
  await Promise.resolve();
  // A change after the call must not count again, so `whenPainted` has to have unsubscribed by
  // now.
  chats.set([...chats.get()]);
  await Promise.resolve();
  expect(onPainted).toHaveBeenCalledTimes(goes ? 1 : 0);
});
