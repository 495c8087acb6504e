/** Exposes the browser's platform modules on `window`, so that journeys can test them directly. */
import { files } from '#/platform/files';
import { preloadPlatform } from '#/platform/preload';
import { secureStore } from '#/platform/secureStore';
import { sql } from '#/platform/sql';

const platform = { files, preloadPlatform, secureStore, sql };

declare global {
  interface Window {
    platform: typeof platform;
  }
}

window.platform = platform;
