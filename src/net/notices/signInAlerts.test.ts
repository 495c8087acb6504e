/*
 * Checks newSignIns with plain lists: a first look reports nothing, and later ones report unseen
 * sessions other than the current one.
 */
import { expect, test } from 'vitest';
import { newSignIns } from './signInAlerts';

test('new sign-ins are those of other devices since the last check', () => {
  const of = (id: string, current = false) => ({ id, current, device: id });
  const sessions = [of('a'), of('b'), of('me', true)];
  expect(newSignIns(sessions, undefined).fresh).toEqual([]);
  expect(newSignIns(sessions, ['a'])).toEqual({ fresh: [sessions[1]], seen: ['a', 'b', 'me'] });
});
