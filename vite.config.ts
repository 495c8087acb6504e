import { execFileSync } from 'node:child_process';
import { createRequire } from 'node:module';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserConfig } from 'vite';
import { freePort } from './server/freePort';
import { localServer } from './server/vitePlugin';
import { extensions, folderAliases } from './vite.resolve';

const { version } = createRequire(import.meta.url)('./package.json') as { version: string };

/** Vite is also started without the set-up script, by the journeys and the benchmarks. */
const drawingPage = {
  name: 'drawing-page',
  buildStart: () => void execFileSync(process.execPath, ['scripts/make-drawing-page.mjs']),
};

/** The app in the browser and the local server, on one address of this machine only. */
const configOn = (port: number, mode: string): UserConfig => ({
  plugins: [react(), localServer(), drawingPage],
  // One cache per address, so that two servers can run side by side.
  cacheDir: `node_modules/.vite/${port}`,
  define: {
    __DEV__: JSON.stringify(mode !== 'production'),
    __APP_VERSION__: JSON.stringify(version),
    global: 'globalThis',
  },
  resolve: {
    extensions,
    alias: [...folderAliases, { find: /^react-native$/, replacement: 'react-native-web' }],
  },
  optimizeDeps: {
    exclude: ['@journeyapps/wa-sqlite'],
    rolldownOptions: { resolve: { extensions } },
  },
  build: {
    outDir: 'dist/web',
    target: 'es2023',
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { input: ['index.html', 'e2e/platform.html'] },
  },
  server: { host: '127.0.0.1', port, strictPort: true, watch: { ignored: ['**/dist/**'] } },
  preview: { host: '127.0.0.1', port, strictPort: true },
});

export default defineConfig(async ({ command, mode }) => {
  // Vite reads this file again when it changes, and the server must then keep its port.
  if (command === 'serve') process.env.PORT ??= String(await freePort(5173));
  return configOn(Number(process.env.PORT ?? 5173), mode);
});
