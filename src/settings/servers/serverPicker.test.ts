/*
 * Runs createServerPicker against a scripted fetch, a Map as the store, a settable app state and
 * fake timers. The tests start it with keepFresh, move the clock, then compare what is offered,
 * what is stored and how often fetch was called. The Map, state and fetch mock are shared by the
 * file and reset before each test, while pickers made within one test share the Map, as successive
 * starts would.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppState } from '#/platform/appLife.types';
import { createServerPicker } from './serverPicker';

const ADDRESS = 'https://built-in.test/v1/mobile/features';
/**
 * Must equal the store key in serverPicker.ts, which isn't exported.
 */
const NAME = 'qm-mobile-server-picker';
let kept: Map<string, string>;
let state: AppState;
let notify: (state: AppState) => void;
const fetch = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>();

const make = (builtInUrl = 'https://built-in.test/', isOnAddedServer = false) =>
  createServerPicker({
    builtInUrl,
    isOnAddedServer,
    fetch,
    store: {
      getSync: (name) => kept.get(name) ?? null,
      set: async (name, text) => void kept.set(name, text),
    },
    appLife: {
      state: () => state,
      onState(listener) {
        notify = (next) => {
          // The state changes before the listener runs, because the picker also reads state() when
          // it decides on a retry.
          state = next;
          listener(next);
        };
        return () => {};
      },
    },
  });

const answer = (body: unknown, status = 200, url = ADDRESS) => {
  const response = new Response(JSON.stringify(body), { status });
  // A constructed Response has an empty url, which would skip the picker's redirect check.
  Object.defineProperty(response, 'url', { value: url });
  return response;
};

beforeEach(() => {
  vi.useFakeTimers();
  kept = new Map();
  state = 'active';
  fetch.mockReset();
});
afterEach(() => {
  vi.useRealTimers();
});

test('an answer applies at once, and is cached for the same built-in server', async () => {
  fetch.mockResolvedValue(answer({ serverPicker: true }));
  const picker = make();
  const heard = vi.fn();
  picker.subscribe(heard);
  expect(picker.isOffered()).toBe(false);
  picker.keepFresh();
  await vi.advanceTimersByTimeAsync(0);
  expect([picker.isOffered(), heard.mock.calls.length]).toEqual([true, 1]);
  expect(kept.get(NAME)).toBe(`on:${ADDRESS}`);
  expect(make().isOffered()).toBe(true);
  expect(make('https://another.test').isOffered()).toBe(false);
});

test('the choice stays on an added server after it was turned off', async () => {
  kept.set(NAME, `on:${ADDRESS}`);
  fetch.mockImplementation(async () => answer({ serverPicker: false }));
  // Passing undefined selects the default built-in address.
  const onAdded = make(undefined, true);
  onAdded.keepFresh();
  await vi.advanceTimersByTimeAsync(0);
  expect(kept.get(NAME)).toBe(`off:${ADDRESS}`);
  expect([onAdded.isOffered(), make().isOffered()]).toEqual([true, false]);
});

test.each([
  ['another address', answer({ serverPicker: false }, 200, 'https://login.test/')],
  ['a missing page', answer({}, 404)],
  ['a text', answer({ serverPicker: 'false' })],
  ['no JSON object', answer(null)],
])('%s as the answer changes nothing and is not asked for again', async (_, response) => {
  kept.set(NAME, `on:${ADDRESS}`);
  fetch.mockResolvedValue(response);
  const picker = make();
  picker.keepFresh();
  // A minute covers both retry waits, so a single call proves that no retry was planned.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([picker.isOffered(), fetch.mock.calls.length]).toEqual([true, 1]);
});

test('an unreachable server is tried three times, and again when the user comes back', async () => {
  fetch.mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) => {
        // This request never answers and fails only when the picker's 5000 ms limit aborts it.
        init?.signal?.addEventListener('abort', () => reject(new Error('aborted')));
      }),
  );
  const picker = make();
  const stop = picker.keepFresh();
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return fetch.mock.calls.length;
  };
  // The first attempt fails at 5000 ms and waits 5000, so the second starts at 10,000. That one
  // fails at 15,000 and waits 15,000, so the third starts at 30,000 and is the last.
  expect(await after(9999)).toBe(1);
  expect(await after(1)).toBe(2);
  expect(await after(19_999)).toBe(2);
  expect(await after(1)).toBe(3);
  expect(await after(600_000)).toBe(3);
  notify('background');
  notify('active');
  expect(await after(5000)).toBe(4);
  // The fourth attempt has just timed out, and leaving the app cancels its pending retry.
  notify('background');
  expect(await after(600_000)).toBe(4);
  notify('active');
  expect(await after(5000)).toBe(5);
  stop();
  expect(await after(600_000)).toBe(5);
});
