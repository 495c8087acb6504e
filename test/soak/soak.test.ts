import { expect, test } from 'vitest';
import { runSoak } from './soak';

/** `npm run soak` makes it long; SOAK_SEED repeats a run. */
const isLong = process.env.SOAK === 'long';
const seed = Number(process.env.SOAK_SEED ?? (isLong ? Math.floor(Math.random() * 1e9) : 1));
const steps = Number(process.env.SOAK_STEPS ?? (isLong ? 2000 : 80));

test(`every message stands once, in one order, on every device (seed ${seed})`, async () => {
  const { problems, figures } = await runSoak({ seed, people: isLong ? 4 : 3, steps });
  if (isLong || problems.length > 0) console.log(`SOAK_SEED=${seed}`, figures);
  expect(problems).toEqual([]);
}, 3_600_000);
