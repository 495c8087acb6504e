/*
 * Runs the space soak for consecutive seeds, 200 steps each, and fails only after the last, with
 * the problems of each failing seed under the command that repeats it.
 */
import { expect, test } from 'vitest';
import { runSpaceSoak } from './spaceSoak';

/** `npm run soak` tries many seeds; SPACE_SEED repeats one. */
const isLong = process.env.SOAK === 'long';
const repeated = process.env.SPACE_SEED;
const first = Number(repeated ?? (isLong ? Math.floor(Math.random() * 1e9) : 1));
/**
 * SPACE_SEED=42 runs 42 alone, whatever SPACE_SEEDS says. With neither set, the short version runs
 * 1, 2 and 3.
 */
const count = repeated ? 1 : Number(process.env.SPACE_SEEDS ?? (isLong ? 200 : 3));

test.skipIf(process.env.SOAK_SEED || process.env.SOAK_CASE)(
  'in a space, the text that was typed last wins on every device',
  async () => {
    const found: string[] = [];
    for (let seed = first; seed < first + count; seed++) {
      const problems = await runSpaceSoak(seed, 200);
      const command = `SPACE_SEED=${seed} npx vitest run test/soak/spaces`;
      if (problems.length > 0) found.push([command, ...problems].join('\n'));
    }
    expect(found.join('\n\n')).toBe('');
  },
  3_600_000,
);
