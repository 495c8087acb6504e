/**
 * `npm run bench`: runs every `*.bench.ts` of this folder with the settings of the unit tests and
 * fails when a ratio is over its limit. Arguments select benchmarks by part of their file name.
 *
 * The npm script makes the allocator keep freed memory. On a virtual machine, first touching 10 MiB
 * of new pages can take longer than encrypting them, and that cost doesn't cancel out in a ratio.
 */
import 'fake-indexeddb/auto';
import { readdirSync } from 'node:fs';
import { createServer } from 'vite';

const rounded = (figure) => Number(figure.toPrecision(3));

const wanted = process.argv.slice(2);
const files = readdirSync('bench')
  .filter((file) => file.endsWith('.bench.ts'))
  .filter((file) => wanted.length === 0 || wanted.some((word) => file.includes(word)));

// As in `test/setup.ts`, so that the SQL engine keeps its files in memory.
Reflect.deleteProperty(globalThis, 'navigator');

const server = await createServer({
  configFile: 'vitest.config.ts',
  appType: 'custom',
  logLevel: 'warn',
  server: { middlewareMode: true, hmr: false, ws: false },
  optimizeDeps: { noDiscovery: true },
});
let failed = 0;
try {
  const { preloadPlatform } = await server.ssrLoadModule('/src/platform/preload.web.ts');
  await preloadPlatform();
  for (const file of files) {
    const { benches, close } = await server.ssrLoadModule(`/bench/${file}`);
    for (const { name, limit, ratio } of benches) {
      const { measured, baseline, unit } = await ratio();
      const isOk = measured / baseline <= limit;
      if (!isOk) failed++;
      const verdict = `${isOk ? 'ok    ' : 'FAILED'} ${(measured / baseline).toFixed(2)}`;
      const figures = `${rounded(measured)} against ${rounded(baseline)} ${unit}`;
      console.log(`${verdict} (at most ${limit}; ${figures})  ${name}`);
    }
    await close?.();
  }
} finally {
  await server.close();
}
process.exit(failed === 0 ? 0 : 1);
