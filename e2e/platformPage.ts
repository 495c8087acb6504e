/** Hands the browser's platform files to a journey, without the app around them. */
import { files } from '../src/platform/files';
import { preloadPlatform } from '../src/platform/preload';
import { secureStore } from '../src/platform/secureStore';
import { sql } from '../src/platform/sql';

const platform = { files, preloadPlatform, secureStore, sql };

declare global {
  interface Window {
    platform: typeof platform;
  }
}

window.platform = platform;
