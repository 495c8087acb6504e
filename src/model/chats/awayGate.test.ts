/*
 * Takes one gate through a sequence of app states and compares the running totals of pause and
 * resume calls after each step. The gate remembers whether it has paused, so the order of the rows
 * matters.
 */
import { expect, test, vi } from 'vitest';
import { createAwayGate, endScreenWait } from './awayGate';

test('syncing pauses once in the background, but never during a call', () => {
  const live = { pause: vi.fn(), resume: vi.fn() };
  const gate = createAwayGate(live);
  const calls = () => [live.pause.mock.calls.length, live.resume.mock.calls.length];
  // A call that begins while syncing is paused resumes it, hence 2 and 1 near the end.
  const steps = [
    ['background', false, 1, 0],
    ['background', false, 1, 0],
    ['active', false, 1, 0],
    ['background', true, 1, 0],
    ['inactive', false, 1, 0],
    ['background', false, 2, 0],
    ['background', true, 2, 1],
    ['active', true, 2, 1],
  ] as const;
  for (const [state, isInCall, pauses, resumes] of steps) {
    gate.update(state, isInCall);
    expect(calls()).toEqual([pauses, resumes]);
  }
  expect([endScreenWait('background'), endScreenWait('inactive')]).toEqual([0, 5000]);
});
