/*
 * Tables and one demoted member check which roles the user may change, remove or restore.
 */
import { expect, test } from 'vitest';
import type { SpaceRole } from '#/model/records';
import { canFollowGroup, canLetBackIn, canRemoveSpaceMember, rolesChangeableTo } from './roles';

test.each<[SpaceRole, SpaceRole, SpaceRole[]]>([
  ['owner', 'owner', []],
  ['owner', 'admin', ['editor', 'viewer']],
  ['owner', 'editor', ['admin', 'viewer']],
  ['admin', 'admin', []],
  ['admin', 'viewer', ['editor']],
  ['editor', 'viewer', []],
])('what an %s may do with an %s', (mine, theirs, offered) => {
  expect(rolesChangeableTo(mine, theirs)).toEqual(offered);
  // Removal is allowed exactly where another role can be offered.
  expect(canRemoveSpaceMember(mine, theirs)).toBe(offered.length > 0);
});

test('only the owner can give somebody the admin role of their group back', () => {
  // An admin manages viewers, but restoring this member would make them an admin, which only an
  // owner may grant.
  const demoted = { role: 'viewer', source: 'override', groupRole: 'admin' } as const;
  expect([canFollowGroup('owner', demoted), canFollowGroup('admin', demoted)]).toEqual([
    true,
    false,
  ]);
  expect([canLetBackIn('owner', demoted), canLetBackIn('admin', demoted)]).toEqual([true, false]);
  // With the group as source there is no own role to drop.
  expect(canFollowGroup('owner', { ...demoted, source: 'group' })).toBe(false);
});
