/*
 * Follows the engine's pauses and resumes through one series of app states, server answers and a
 * call. App state listeners land in a set of the test's own, so that it can send states by hand.
 * The counts are running totals, so each expectation builds on the steps before it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from '#/base/store';
import { noteResponse } from '#/net/notices/maintenance';
import { appLife } from '#/platform/appLife';
import type { AppState } from '#/platform/appLife.types';
import { followAppState } from './liveness';

afterEach(() => vi.restoreAllMocks());

test('the engine pauses in the background except in a call, and resumes with the app or the server', () => {
  const listeners = new Set<(state: AppState) => void>();
  vi.spyOn(appLife, 'onState').mockImplementation((listener) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  });
  const notify = (state: AppState) => {
    for (const listener of listeners) listener(state);
  };
  const answer = (status: number) =>
    noteResponse('https://server.test/v1/me', { status, headers: { get: () => 'n=' } });
  const engine = { pause: vi.fn(), resume: vi.fn() };
  const inCall = createStore(false);
  const stop = followAppState(engine, inCall);
  const calls = () => [engine.pause.mock.calls.length, engine.resume.mock.calls.length];
  expect(calls()).toEqual([0, 0]);
  notify('inactive');
  expect(calls()).toEqual([0, 0]);
  notify('background');
  expect(calls()).toEqual([1, 0]);
  // Both the away gate and the foreground step hear this, yet the total grows by one: that resume
  // is the foreground step's.
  notify('active');
  expect(calls()).toEqual([1, 1]);
  answer(503);
  expect(calls()).toEqual([1, 1]);
  // The resume comes when maintenance ends, not when it starts.
  answer(200);
  expect(calls()).toEqual([1, 2]);
  inCall.set(true);
  notify('background');
  expect(calls()).toEqual([1, 2]);
  stop();
  notify('background');
  expect([calls(), listeners.size]).toEqual([[1, 2], 0]);
});
