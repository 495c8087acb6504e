import { readFileSync } from 'node:fs';
import { defineConfig, type Plugin } from 'vitest/config';
import { extensions, folderAliases } from './vite.resolve';

/** The SQL engine's code as a data: address, which Node can fetch as the browser does. */
const wasmUrls: Plugin = {
  name: 'wasm-urls',
  enforce: 'pre',
  load(id) {
    if (!id.endsWith('.wasm?url')) return null;
    const bytes = readFileSync(id.replace('?url', '')).toString('base64');
    return `export default ${JSON.stringify(`data:application/wasm;base64,${bytes}`)}`;
  },
};

/** Unit tests run the browser's files in Node: real SQL, real cryptography. */
export default defineConfig({
  plugins: [wasmUrls],
  define: { __DEV__: 'true', __APP_VERSION__: '"0.0.0"' },
  resolve: {
    extensions,
    alias: [
      ...folderAliases,
      { find: /^react-native$/, replacement: 'react-native-web/dist/cjs/index.js' },
    ],
  },
  environments: { ssr: { resolve: { mainFields: ['module', 'main'] } } },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'server/**/*.test.ts', 'test/**/*.test.ts'],
    exclude: ['test/phone/**'],
    // Real SQL and cryptography on a busy machine: slow is no fault here.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    setupFiles: ['fake-indexeddb/auto', './test/setup.ts'],
    server: { deps: { inline: [/react-native-(safe-area-context|svg)/] } },
  },
});
