/*
 * Drives the previewer with fake timers and a mocked `fetchPreview`, which answers with the
 * address as the title. The tests follow links as the composer would and move the clock by hand,
 * so that pause, request and answer can be told apart to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fetchPreview } from '#/model/bodies/fetchPreview';
import { createLinkPreviewer } from './linkPreviewer';

vi.mock('#/model/bodies/fetchPreview');

const A = 'https://a.example.org/';
const B = 'https://b.example.org/';
const ANSWER_MS = 100;

beforeEach(() => {
  vi.useFakeTimers();
  // The reset clears the calls counted in the test before. The mock ignores the abort signal, so
  // an aborted request still answers and the previewer itself has to drop the result.
  vi.mocked(fetchPreview)
    .mockReset()
    .mockImplementation(
      (href) => new Promise((done) => setTimeout(() => done({ href, title: href }), ANSWER_MS)),
    );
});
afterEach(() => void vi.useRealTimers());

test('fetches after a pause, drops the answer for a replaced link, and caches the others', async () => {
  const { follow, shown, previewFor } = createLinkPreviewer(vi.fn());
  follow(A);
  // One millisecond short of the pause of 900.
  await vi.advanceTimersByTimeAsync(899);
  expect(fetchPreview).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(shown.get()).toEqual({ loading: true });
  // The request for A is still running here. After the next 100 ms its answer has come and must
  // leave no trace, while B has 800 ms of its pause left.
  follow(B);
  await vi.advanceTimersByTimeAsync(ANSWER_MS);
  expect(shown.get()).toEqual({ loading: false });
  await vi.runAllTimersAsync();
  // Leaving B and coming back takes its preview from the cache without a third request. A gives
  // nothing, because the link now followed is B.
  follow(undefined);
  follow(B);
  expect([previewFor(`See ${B}`)?.title, previewFor(A)]).toEqual([B, undefined]);
  expect(fetchPreview).toHaveBeenCalledTimes(2);
});

test('a removed preview stays removed until a message has been sent', async () => {
  const { follow, dismiss, reset, previewFor } = createLinkPreviewer(vi.fn());
  follow(A);
  await vi.runAllTimersAsync();
  // The dismissal outlasts the link's absence from the text. After `reset` the cached preview is
  // back at once, without moving the clock.
  dismiss();
  follow(undefined);
  follow(A);
  expect(previewFor(A)).toBeUndefined();
  reset();
  follow(A);
  expect(previewFor(A)?.title).toBe(A);
});
