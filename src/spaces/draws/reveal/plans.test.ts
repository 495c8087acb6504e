/*
 * Checks the reveal plans by properties that hold whatever the random picks turn out to be: where
 * the winner stands, which names may appear and how long the waits add up to. Nothing is mocked,
 * so an expected order of filler names for a larger crowd would fail from run to run.
 */
import { expect, test } from 'vitest';
import { planKnockout, planReel, planShuffle, REEL_WINNER_AT } from './plans';

const crowd = Array.from({ length: 30 }, (_, index) => `Name ${index}`);

// Each list is wrapped once more because `test.each` spreads a row into arguments.
test.each([[crowd], [['Ani', 'Budi', 'Budi']], [['Ani', 'Budi', 'Cici']]])(
  'the reel shows the winner only where it stops',
  (names) => {
    const reel = planReel(names, names[0]!);
    expect([reel.indexOf(names[0]!), reel.lastIndexOf(names[0]!)]).toEqual([32, 32]);
    expect(reel).toHaveLength(34);
  },
);

test('a single name can be revealed in every style', () => {
  expect(planReel(['Ani'], 'Ani').slice(REEL_WINNER_AT - 1)).toEqual(['', 'Ani', 'Ani']);
  expect(new Set(planShuffle(['Ani'], 'Ani').shown)).toEqual(new Set(['Ani']));
  // With no losers the even step would be 2800 ms, which the clamp cuts to 650.
  expect(planKnockout(['Ani'], 'Ani')).toEqual({ chips: ['Ani'], losers: [], waitsMs: [650] });
});

test('the shuffle and the knockout take about three seconds, however many names there are', () => {
  const total = (waitsMs: number[]) => waitsMs.reduce((sum, ms) => sum + ms);
  const shuffle = planShuffle(crowd, 'Name 3');
  expect(shuffle.shown).not.toContain('Name 3');
  // Step n waits 45 + 1.6n² ms. After 16 steps 2704 ms have passed, still under 3000, so a 17th is
  // added: 17 × 45 + 1.6 × 1496 = 3158.6.
  expect(total(shuffle.waitsMs)).toBeCloseTo(3158.6);
  const { chips, losers, waitsMs } = planKnockout([...crowd, ...crowd], 'Name 3');
  expect(new Set(chips).size).toBe(12);
  expect(chips.filter((name) => !losers.includes(name))).toEqual(['Name 3']);
  // Eleven losers share 2800 ms, about 254.5 ms a step, and the landing adds a twelfth wait.
  expect(total(waitsMs)).toBeCloseTo((12 * 2800) / 11);
});
