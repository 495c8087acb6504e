import { defineConfig } from '@playwright/test';

const port = Number(process.env.PORT ?? 5273);
const controlPort = port + 1;
process.env.CONTROL_PORT = String(controlPort);

/** Journeys through the built app in the system's own browser. */
export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  timeout: 60_000,
  workers: 1,
  reporter: 'line',
  use: {
    baseURL: `http://127.0.0.1:${port}`,
    launchOptions: {
      executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
      args: ['--disable-background-networking'],
    },
  },
  webServer: {
    command: 'vite build && vite preview',
    url: `http://127.0.0.1:${port}/healthz`,
    env: {
      PORT: String(port),
      CONTROL_PORT: String(controlPort),
      VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
    },
    timeout: 120_000,
    reuseExistingServer: false,
  },
});
