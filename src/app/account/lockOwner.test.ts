/*
 * Plays a series of sign-ins and checks whether the lock survives them. The steps depend on each
 * other through the stored last user.
 */
import { expect, test } from 'vitest';
import { writeServers } from '#/base/serverList';
import { lockSeconds, setAppLock } from '#/lock/appLock';
import { preloadPlatform } from '#/platform/preload';
import { secureStore } from '#/platform/secureStore';
import { noteUser } from './lockOwner';

test('the lock goes when another user signs in, unless another server has a session', async () => {
  await preloadPlatform();
  const servers = [{ id: 'abcdefgh', name: 'Office', url: 'https://office.example' }];
  await writeServers({ servers, activeId: '', removed: [] });
  // Stored before there is a lock, so that the same sign-in below returns early and leaves the
  // lock alone.
  await noteUser('ani', false);
  await setAppLock(60);
  await noteUser('ani', false);
  expect(lockSeconds()).toBe(60);

  await secureStore.set('qm-session.s-abcdefgh', '{}');
  await noteUser('budi', false);
  expect(lockSeconds()).toBe(60);
  await secureStore.delete('qm-session.s-abcdefgh');
  // The last user is 'budi' by now, so 'ani' counts as another one.
  await noteUser('ani', false);
  expect(lockSeconds()).toBeNull();
});
