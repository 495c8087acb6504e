/** Vitest's global setup: bundles the app once for all journeys of a run. */
import { buildBundle } from './bundle';

export const setup = () => buildBundle('src/app/entry.ts', 'app');
