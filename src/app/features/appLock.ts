/** Reads the app lock's setting before the first frame. `start/BehindLock` shows the lock screen. */
import type { Feature } from '#/app/feature';
import { initAppLock } from '#/lock/appLock';

export const appLock: Feature = { readAtStart: [initAppLock] };
