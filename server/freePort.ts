/**
 * Finds a port for a server that will listen on it a moment later. Until this process ends, it also
 * holds the UDP port of that number, so that two servers that start together find different ones.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:net';

export async function freePort(first: number): Promise<number> {
  const reservation = createSocket('udp4').unref();
  const probe = createServer();
  try {
    await once(reservation.bind(first, '127.0.0.1'), 'listening');
    // Without a host, this also fails if another server has only the IPv6 port. On macOS it doesn't
    // fail if one has only 127.0.0.1.
    for (const host of [undefined, '127.0.0.1']) {
      await once(probe.listen(first, host), 'listening');
      await once(probe.close(), 'close');
    }
    return first;
  } catch (error) {
    reservation.close();
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    return freePort(first + 1);
  }
}
