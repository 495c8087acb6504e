/*
 * Checks the discard question with a mocked dialog: how often it is asked, and when `leave` runs.
 */
import { expect, test, vi } from 'vitest';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { createAskDiscard } from './discardGuard';

// Vitest moves this call above the imports, so the guard gets the mock too.
vi.mock('#/ui/overlays/dialogs', () => ({ confirmAsk: vi.fn() }));

test('asks only when dirty, once at a time, and again after a no', async () => {
  const ask = createAskDiscard();
  const leave = vi.fn();
  vi.mocked(confirmAsk).mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  // Both calls start before the first answer, so the second finds a question open and does
  // nothing.
  await Promise.all([ask(true, leave), ask(true, leave)]);
  expect(confirmAsk).toHaveBeenCalledTimes(1);
  expect(leave).not.toHaveBeenCalled();
  await ask(true, leave);
  await ask(false, leave);
  expect(confirmAsk).toHaveBeenCalledTimes(2);
  // Once after the yes, and once for the clean call, which asks nothing.
  expect(leave).toHaveBeenCalledTimes(2);
});
