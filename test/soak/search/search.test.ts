import { expect, test } from 'vitest';
import { scenarios } from './scenarios';
import { repeatCase, searchScenario } from './search';

/**
 * `npm run soak` tries every fault at every position; SOAK_CASE repeats a single run. SOAK_SEED
 * repeats one of the random soak, for which the search would only take time.
 */
const isLong = process.env.SOAK === 'long';
const repeated = process.env.SOAK_CASE;
const names = isLong ? Object.keys(scenarios) : ['changed-texts'];

if (repeated) {
  test(`${repeated} ends well`, async () => {
    expect((await repeatCase(repeated)).join()).toBe('');
  });
} else {
  test.skipIf(process.env.SOAK_SEED).each(names)(
    '%s: no fault at any request or write does lasting harm',
    async (name) => {
      expect((await searchScenario(name, isLong)).join('\n\n')).toBe('');
    },
    3_600_000,
  );
}
