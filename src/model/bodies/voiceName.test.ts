/*
 * Covers the length that a voice note carries in its file name, written by voiceName and read by
 * parseVoiceName, and its display by clock.
 */
import { expect, test } from 'vitest';
import { clock, parseVoiceName, voiceName } from './voiceName';

test('a name carries whole seconds within its limits', () => {
  // 0.4 rounds to 0 and is raised to the minimum of 1.
  expect(voiceName(0.4, '.M4A')).toBe('voice-1.m4a');
  expect(voiceName(200_000, 'm4a')).toBe('voice-99999.m4a');
  expect(parseVoiceName(voiceName(41.6, 'm4a'))).toBe(42);
});

test.each([
  ['Voice-00012.M4A', 12],
  ['voice-0.ogg', 0],
  ['voice-123456.m4a', undefined],
  ['voice-12.flac', undefined],
  ['my voice-12.m4a', undefined],
  [undefined, undefined],
])('%s is a voice note of %s seconds', (name, seconds) => {
  expect(parseVoiceName(name)).toBe(seconds);
});

test.each([
  [-3, '0:00'],
  [59.5, '1:00'],
  [3725, '62:05'],
])('%s seconds read %s', (seconds, text) => {
  expect(clock(seconds)).toBe(text);
});
