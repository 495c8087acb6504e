/**
 * `npm run bench`: runs every `*.bench.ts` of this folder with the settings of the unit tests and
 * fails when a ratio is over its limit. Words behind the command choose benches by their file name.
 */
import 'fake-indexeddb/auto';
import { readdirSync } from 'node:fs';
import { createServer } from 'vite';

const wanted = process.argv.slice(2);
const files = readdirSync('bench')
  .filter((file) => file.endsWith('.bench.ts'))
  .filter((file) => wanted.length === 0 || wanted.some((word) => file.includes(word)));

const server = await createServer({
  configFile: 'vitest.config.ts',
  appType: 'custom',
  logLevel: 'warn',
  server: { middlewareMode: true, hmr: false, ws: false },
  optimizeDeps: { noDiscovery: true },
});
let failed = 0;
try {
  await server.ssrLoadModule('/test/setup.ts');
  for (const file of files) {
    const { benches, close } = await server.ssrLoadModule(`/bench/${file}`);
    for (const { name, limit, ratio } of benches) {
      const measured = await ratio();
      if (!(measured <= limit)) failed++;
      const verdict = measured <= limit ? 'ok    ' : 'FAILED';
      console.log(`${verdict} ${measured.toFixed(2)} (at most ${limit})  ${name}`);
    }
    await close?.();
  }
} finally {
  await server.close();
}
process.exit(failed === 0 ? 0 : 1);
