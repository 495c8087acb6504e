import { expect, test } from 'vitest';
import { scenarios } from './scenarios';
import { repeatCase, searchScenario } from './search';

/** `npm run soak` tries every fault at every position; SOAK_CASE repeats a single run. */
const isLong = process.env.SOAK === 'long';
const repeated = process.env.SOAK_CASE;
const names = isLong ? Object.keys(scenarios) : ['changed-texts'];

if (repeated) {
  test(`${repeated} ends well`, async () => {
    expect(await repeatCase(repeated)).toEqual([]);
  });
} else {
  test.each(names)(
    '%s: no fault at any request or write does lasting harm',
    async (name) => {
      const found = await searchScenario(name, isLong);
      expect(found, found.join('\n\n')).toEqual([]);
    },
    3_600_000,
  );
}
