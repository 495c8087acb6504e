/*
 * Checks that a late turn in an album waits for whichever earlier turn is still open, whatever the
 * order in which the others ended.
 */
import { expect, test } from 'vitest';
import { createSendOrder } from './sendOrder';

const settled = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  ['first', 0],
  ['second', 1],
])('a file that joins an album after its %s was posted waits for the other', async (_, at) => {
  const takeTurn = createSendOrder();
  const turns = [takeTurn('album'), takeTurn('album')];
  // Ending the second turn first must not free the late one, as the first is still open.
  turns.splice(at, 1)[0]!.done();
  await settled();
  const posted: string[] = [];
  const late = takeTurn('album').ready.then(() => posted.push('late'));
  await settled();
  posted.push('other');
  turns[0]!.done();
  await late;
  expect(posted).toEqual(['other', 'late']);
});
