/** Builds the app before the first journey. `E2E_SKIP_BUILD=1` reuses the previous build. */
import { existsSync } from 'node:fs';
import { buildApp, JOURNEY_BUILD } from './site';

export default function buildOnce(): void {
  if (process.env.E2E_SKIP_BUILD && existsSync(JOURNEY_BUILD)) return;
  buildApp(JOURNEY_BUILD);
}
