/*
 * Checks order, limit and cancelling with jobs that end only when the test calls their finish
 * function. The list of started names shows which jobs were really called, and when.
 */
import { expect, test } from 'vitest';
import { createQueue } from './jobQueue';

/**
 * A timer fires after all pending promise callbacks. The queue needs this, as it calls a job only
 * after an await.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve, 0));

function jobs(queue: ReturnType<typeof createQueue>) {
  const started: string[] = [];
  const finish = new Map<string, (error?: Error) => void>();
  const run = (name: string, signal?: AbortSignal) =>
    queue.run(
      () =>
        new Promise<string>((resolve, reject) => {
          started.push(name);
          finish.set(name, (error) => (error ? reject(error) : resolve(name)));
        }),
      signal,
    );
  return { started, finish, run };
}

test('runs in order, no more than allowed, and goes on after a failure', async () => {
  const queue = createQueue(2);
  const { started, finish, run } = jobs(queue);
  // Turns a failure into its message, so that Promise.all waits for all four results.
  const results = ['a', 'b', 'c', 'd'].map((name) => run(name).catch(({ message }) => message));
  await turn();
  expect(started).toEqual(['a', 'b']);
  // This frees one of the two places: "c" starts, while "d" still waits for "a".
  finish.get('b')!(new Error('b failed'));
  await turn();
  expect(started).toEqual(['a', 'b', 'c']);
  for (const name of ['a', 'c']) finish.get(name)!();
  await turn();
  finish.get('d')!();
  expect(await Promise.all(results)).toEqual(['a', 'b failed', 'c', 'd']);
});

test('a cancelled job is never called, whether it waits or is just about to start', async () => {
  const queue = createQueue(1);
  const { started, finish, run } = jobs(queue);
  const [early, starting, waiting] = [1, 2, 3].map(() => new AbortController());
  early!.abort(new Error('early'));
  await expect(run('x', early!.signal)).rejects.toThrow('early');
  const first = run('a', starting!.signal);
  const second = run('b', waiting!.signal);
  const third = run('c');
  // "a" has left the queue but isn't called yet, so the check after its await rejects it. "b" is
  // taken out of the queue.
  starting!.abort(new Error('at the start'));
  waiting!.abort(new Error('while waiting'));
  await expect(first).rejects.toThrow('at the start');
  await expect(second).rejects.toThrow('while waiting');
  await turn();
  expect(started).toEqual(['c']);
  finish.get('c')!();
  expect(await third).toBe('c');
});
