/*
 * Checks how `mergeInputs` combines a screen's own inputs with added ones.
 */
import { expect, test } from 'vitest';
import { mergeInputs } from './inputs';

interface Props {
  title: string;
  notice?: { text: string; tone?: string };
}

test('later inputs replace earlier ones, and undefined overwrites nothing', () => {
  const own: Props = { title: 'own', notice: { text: 'own', tone: 'own' } };
  const added = [{ title: 'a' }, undefined, { title: undefined, notice: { text: 'b' } }];
  // The notice is replaced whole, so its own `tone` is gone, while the undefined title leaves `a`
  // standing.
  expect(mergeInputs(own, added)).toEqual({ title: 'a', notice: { text: 'b' } });
  expect(own.title).toBe('own');
});
