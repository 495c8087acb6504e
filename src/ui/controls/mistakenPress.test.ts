/*
 * Drives `isMistakenPress` through one run of presses on a fake clock, since each answer depends
 * on the presses before it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isMistakenPress } from './mistakenPress';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('quick taps go only to the meaning that the first of them had', () => {
  // The second "record" comes 600 ms after the last "send" but only 300 ms after the press before
  // it, so it is still mistaken.
  const taps: [waitMs: number, meaning: string, isMistaken: boolean][] = [
    [1000, 'send', false],
    [200, 'send', false],
    [300, 'record', true],
    [300, 'record', true],
    [500, 'record', false],
    [499, 'sendVoice', true],
    [500, 'sendVoice', false],
  ];
  for (const [waitMs, meaning, isMistaken] of taps) {
    vi.advanceTimersByTime(waitMs);
    expect(isMistakenPress(meaning)).toBe(isMistaken);
  }
});
