/** Builds the app and serves a build together with a local server, on a free port. */
import { execFileSync } from 'node:child_process';
import { preview } from 'vite';
import type { Service } from '#server/handler';
import { nodeHandler } from '#server/node';
import { randomLagMs, withLag } from '#test/lag';

export const JOURNEY_BUILD = 'dist/e2e';

export interface Site {
  /** Ends with a slash. */
  address: string;
  close(): Promise<void>;
}

/** Runs in a process of its own, because the caller's `NODE_ENV` would make a development build. */
export function buildApp(outDir: string, config = 'vite.config.ts'): void {
  const env = { ...process.env, NODE_ENV: 'production', VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true' };
  const args = ['build', '--config', config, '--outDir', outDir, '--logLevel', 'warn'];
  execFileSync('node_modules/.bin/vite', args, { env, stdio: ['ignore', 'ignore', 'inherit'] });
}

export async function serveBuild(outDir: string, service: Service): Promise<Site> {
  const laggingService = { ...service, handle: withLag((request) => service.handle(request)) };
  const server = await preview({
    configFile: false,
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
    plugins: [
      {
        name: 'local-server',
        configurePreviewServer: ({ middlewares }) => {
          middlewares.use(nodeHandler(laggingService));
          // Screens that load on first use arrive late too.
          middlewares.use((_request, _response, next) => setTimeout(next, randomLagMs(0.3)));
        },
      },
    ],
  });
  return { address: server.resolvedUrls!.local[0]!, close: () => server.close() };
}
