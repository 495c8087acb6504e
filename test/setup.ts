/**
 * Every test file starts like the app: with the platform's entries loaded and empty. A test that
 * starts the app's modules afresh (`vi.resetModules`) loads them again by the same call.
 */
import { preloadPlatform } from '#/platform/preload';

await preloadPlatform();
