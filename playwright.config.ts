import { defineConfig } from '@playwright/test';
import { launchOptions } from './e2e/support/chromium';
import { PAUSE_MS } from './test/lag';
import { noonTimeZone } from './test/noonTimeZone';

// The workers read this file again, and inherit the choice.
process.env.E2E_TIME_ZONE ??= noonTimeZone();
process.env.TZ = process.env.E2E_TIME_ZONE;

/** Journeys through the built app. Each has its own server, so they all run in parallel. */
export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  tsconfig: './e2e/tsconfig.playwright.json',
  globalSetup: './e2e/support/buildOnce.ts',
  fullyParallel: true,
  retries: Number(process.env.JOURNEY_RETRIES ?? 0),
  // Generous limits: a busy machine is slow, and that is not a failure.
  timeout: 120_000,
  expect: { timeout: 20_000 },
  reporter: 'dot',
  use: {
    launchOptions: { ...launchOptions, slowMo: PAUSE_MS },
    actionTimeout: 30_000,
    viewport: { width: 360, height: 740 },
    locale: 'en-US',
    timezoneId: process.env.E2E_TIME_ZONE,
  },
});
