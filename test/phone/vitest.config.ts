import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';
import { folderAliases } from '../../vite.resolve';
import { noonTimeZone } from '../noonTimeZone';

process.env.TZ = noonTimeZone();

/** Vitest's own report leaves out why a test failed if its second try passes. */
const flakyReporter: Reporter = {
  onTestCaseResult(test) {
    if (!test.diagnostic()?.flaky) return;
    const errors = test.result().errors?.map(({ stack }) => stack) ?? [];
    console.log([`  1 flaky: ${test.fullName}`, ...errors].join('\n'));
  },
};

const isWalk = Boolean(process.env.PHONE_WALK);

export default defineConfig({
  root: fileURLToPath(new URL('../..', import.meta.url)),
  resolve: { alias: folderAliases },
  test: {
    include: ['test/phone/**/*.test.ts'],
    globalSetup: [
      'test/phone/harness/bundleApp.ts',
      ...(isWalk ? ['test/phone/walk/takePictures.ts'] : []),
    ],
    // Turning the phone can undo a step. The next try passes the screens already shown at full speed.
    retry: isWalk ? 3 : Number(process.env.JOURNEY_RETRIES ?? 0),
    reporters: ['default', flakyReporter],
    // Generous limits: a busy machine is slow, and that is not a failure.
    testTimeout: isWalk ? 3_600_000 : 240_000,
    hookTimeout: 300_000,
  },
});
