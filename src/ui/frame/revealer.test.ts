/*
 * Checks the scroll offset computed for a block, then the tracker that applies such offsets over
 * time. The tracker gets a recording callback and a clock set by hand, so both the offsets and the
 * moment a request expires are exact.
 */
import { expect, test } from 'vitest';
import { revealer, revealOffset } from './revealer';

test('the offset that reveals a block', () => {
  // The view spans 100 to 500. A block ending at 550 needs 550 - 400 + 12 = 162, where 12 is the
  // space kept clear; a block too tall to fit is aligned by its top, 500 - 12 = 488.
  const view = { y: 100, h: 400 };
  const cases: [string, Parameters<typeof revealOffset>, number | null][] = [
    ['visible already', [{ y: 200, h: 50 }, undefined, view], null],
    ['below', [{ y: 500, h: 50 }, undefined, view], 162],
    ['taller than the view', [{ y: 500, h: 900 }, undefined, view], 488],
    ['with the next one', [{ y: 500, h: 50 }, { y: 560, h: 60 }, view], 232],
    ['the next one does not fit', [{ y: 500, h: 50 }, { y: 560, h: 900 }, view], 162],
    ['no height yet', [{ y: 500, h: 50 }, undefined, { y: 0, h: 0 }], null],
  ];
  for (const [name, args, offset] of cases) expect(revealOffset(...args), name).toBe(offset);
});

// The request made at 0 still scrolls at 1500, and growth to a height of 90 moves the offset to
// 590 - 400 + 12 = 202. At 1501 it has lapsed, so further growth scrolls nothing.
test('waits for the layout, follows a growing block, gives way to the user', () => {
  let now = 0;
  const offsets: number[] = [];
  const view = revealer(
    (y) => offsets.push(y),
    () => now,
  );
  view.viewport(400);
  view.ask('late');
  now = 1500;
  view.layout('late', { y: 500, h: 50 });
  view.layout('late', { y: 500, h: 90 });
  expect(offsets).toEqual([162, 202]);
  now = 1501;
  view.layout('late', { y: 500, h: 200 });
  expect(offsets).toHaveLength(2);

  // Makes a new request, which a drag then cancels before the layout arrives.
  view.reset();
  view.ask('dragged');
  view.drag();
  view.layout('dragged', { y: 900, h: 50 });
  expect(offsets).toHaveLength(2);
});
