/*
 * Runs the two privacy switches against a fake library that tracks keys and the window flag, to
 * show that they don't undo each other and that a lost flag comes back.
 */
import { expect, test, vi } from 'vitest';

/** Like the library: it sets the flag only for the first key and clears it after the last. */
const phone = vi.hoisted(() => ({ keys: new Set<string>(), isSecure: false }));
vi.mock('expo-screen-capture', () => ({
  async preventScreenCaptureAsync(key: string) {
    if (!phone.keys.has(key)) phone.isSecure = true;
    phone.keys.add(key);
  },
  async allowScreenCaptureAsync(key: string) {
    phone.keys.delete(key);
    if (phone.keys.size === 0) phone.isSecure = false;
  },
}));
vi.mock('expo-local-authentication', () => ({
  SecurityLevel: { NONE: 0 },
  cancelAuthenticate: vi.fn(),
}));
const { screenGuard } = await vi.importActual<typeof import('./screenGuard')>('./screenGuard.ts');
const { hideFromRecents, secure } = screenGuard.privacy!;

test('either setting blocks screenshots, also in a recreated activity', async () => {
  await hideFromRecents(true);
  await secure(true);
  // This releases `recents1`, but `secure1` is still registered, so the flag must stay set.
  await hideFromRecents(false);
  expect(phone.isSecure).toBe(true);
  await secure(false);
  expect(phone.isSecure).toBe(false);

  await hideFromRecents(true);
  // Stands for a recreated activity: the flag is gone while `recents3` is still registered. The
  // next call sets it again only because it registers the unknown key `recents4` before it
  // releases `recents3`.
  phone.isSecure = false;
  await hideFromRecents(true);
  expect(phone.isSecure).toBe(true);
  await hideFromRecents(false);
  expect(phone).toMatchObject({ isSecure: false, keys: new Set() });
});
