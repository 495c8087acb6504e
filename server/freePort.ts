/** The first port from this one on that no other program uses. */
import { once } from 'node:events';
import { createServer } from 'node:net';

export async function freePort(first: number): Promise<number> {
  const probe = createServer();
  try {
    await once(probe.listen(first, '127.0.0.1'), 'listening');
    await once(probe.close(), 'close');
    return first;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    return freePort(first + 1);
  }
}
