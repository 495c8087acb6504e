import { expect, test } from 'vitest';
import { mergeInputs } from './inputs';

interface Props {
  title: string;
  notice?: { text: string; tone?: string };
  menu?: { leave: string; spaces?: string };
}

test('groups are merged, other inputs are replaced, and undefined overwrites nothing', () => {
  const merged = mergeInputs<Props, 'menu'>(
    [
      { title: 'a', notice: { text: 'a', tone: 'a' }, menu: { leave: 'a' } },
      undefined,
      { title: undefined, notice: { text: 'b' }, menu: { leave: undefined, spaces: 'b' } },
    ],
    ['menu'],
  );
  expect(merged).toEqual({ title: 'a', notice: { text: 'b' }, menu: { leave: 'a', spaces: 'b' } });
  expect(mergeInputs<Props, 'menu'>([{ menu: undefined }], ['menu'])).toStrictEqual({});
});
