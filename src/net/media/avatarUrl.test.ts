import { expect, test } from 'vitest';
import { avatarUrl } from './avatarUrl';

test('a picture address encodes its ids and never throws', () => {
  const base = 'https://a.example';
  expect(avatarUrl(base, { user: 'a/b', id: 'x/y' })).toBe(`${base}/v1/users/a%2Fb/avatar?v=x%2Fy`);
  expect(avatarUrl(base, { user: 'c1', id: 'x', chat: true })).toContain('/v1/conversations/c1/');
  // This is called during rendering, so it must not throw for any id.
  expect(avatarUrl(base, { user: '', id: '\ud83d' })).toContain('/avatar?v=');
});
