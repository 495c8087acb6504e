/*
 * Runs the soak once, with seed and length taken from the environment, and fails on any reported
 * problem. Outside the long version, a second test runs one seed twice and compares both problems
 * and counts.
 */
import { expect, test } from 'vitest';
import { runSoak } from './soak';

/** `npm run soak` runs the long version; SOAK_SEED repeats a run. */
const isLong = process.env.SOAK === 'long';
const seed = Number(process.env.SOAK_SEED ?? (isLong ? Math.floor(Math.random() * 1e9) : 1));
const steps = Number(process.env.SOAK_STEPS ?? (isLong ? 2000 : 250));

test(`every device shows every message once, in the same order (seed ${seed})`, async () => {
  const { problems, counts } = await runSoak({
    seed,
    people: isLong ? 4 : 3,
    steps,
    hasAbsence: isLong,
  });
  // Logged before the assertion, which throws on a problem and would leave the seed unprinted.
  if (isLong || problems.length > 0) console.log(`SOAK_SEED=${seed}`, counts);
  expect(problems).toEqual([]);
}, 3_600_000);

test.skipIf(isLong)('the same seed repeats a run, request by request', async () => {
  const options = { seed: 7001, people: 3, steps: 80 };
  expect(await runSoak(options)).toEqual(await runSoak(options));
});
