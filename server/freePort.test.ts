/*
 * Occupies a port with a real listener and expects the search to return a higher one, then frees
 * it and expects that very port.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { freePort } from './freePort';

test('a port that another program uses is passed over', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  expect(await freePort(port)).toBeGreaterThan(port);
  other.close();
  await once(other, 'close');
  expect(await freePort(port)).toBe(port);
});
