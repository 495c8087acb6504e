import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { folderAliases } from '../../vite.resolve';
import { noonTimeZone } from '../noonTimeZone';

process.env.TZ = noonTimeZone();

export default defineConfig({
  root: fileURLToPath(new URL('../..', import.meta.url)),
  resolve: { alias: folderAliases },
  test: {
    include: ['test/phone/**/*.test.ts'],
    globalSetup: ['test/phone/harness/bundleApp.ts'],
    // Generous limits: a busy machine is slow, and that is not a failure.
    testTimeout: 240_000,
    hookTimeout: 300_000,
  },
});
