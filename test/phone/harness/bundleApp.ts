/** Vitest's global setup: bundles the app once for all journeys of a run. */
import { execFileSync } from 'node:child_process';
import { buildBundle } from './bundle';

export function setup(): Promise<void> {
  // The bundle needs this asset also when Vitest is started without the set-up script.
  execFileSync(process.execPath, ['scripts/make-drawing-page.mjs']);
  return buildBundle('src/app/entry.ts', 'app');
}
