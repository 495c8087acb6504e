/**
 * Serves the local server on the app's own address, in development and in the preview of a build.
 * With `CONTROL_PORT` set, it starts without accounts and accepts the test switches on that port.
 */
import type { Plugin, PreviewServer, ViteDevServer } from 'vite';
import { signInHint, welcomePeople } from './control/welcome';
import { createService } from './handler';
import { type Listening, listenForSwitches, nodeHandler } from './node';

export function localServer(): Plugin {
  return {
    name: 'local-server',
    configureServer: attach,
    configurePreviewServer: attach,
  };
}

async function attach(vite: ViteDevServer | PreviewServer): Promise<void> {
  const service = createService();
  vite.middlewares.use(nodeHandler(service));
  const controlPort = Number(process.env.CONTROL_PORT ?? 0);
  if (!controlPort) await service.control('/reset', { people: welcomePeople });

  let switches: Promise<Listening> | undefined;
  // Wait until now, because a restarting development server holds the port until the new one
  // listens.
  vite.httpServer?.once('listening', () => {
    if (controlPort) switches = listenForSwitches(service, controlPort);
    else vite.config.logger.info(signInHint);
  });
  vite.httpServer?.once('close', () => {
    service.close();
    void switches?.then((listening) => listening.close());
  });
}
