/*
 * Runs the patch on the controller class of the abort-controller package, and checks that
 * listeners, `throwIfAborted` and a second abort all see the first reason.
 */
import { AbortController as PhoneController } from 'abort-controller';
import { expect, test } from 'vitest';
import { keepAbortReasons } from './abortReasons';

test("React Native's abort signals keep the first reason they were given", () => {
  const controllerClass = PhoneController as unknown as typeof AbortController;
  keepAbortReasons(controllerClass);
  const reason = new Error('another account');
  const given = new controllerClass();
  const seen: unknown[] = [];
  given.signal.addEventListener('abort', () => seen.push(given.signal.reason));
  // Must not throw yet, as nothing has been aborted.
  given.signal.throwIfAborted();
  given.abort(reason);
  given.abort(new Error('later'));
  expect(seen).toEqual([reason]);
  expect(() => given.signal.throwIfAborted()).toThrow(reason);

  const bare = new controllerClass();
  // Without a reason, the patch supplies an AbortError itself.
  bare.abort();
  expect(bare.signal.reason).toMatchObject({ name: 'AbortError' });
});
