import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { freePort } from './freePort';

test('two servers that start while a port is taken find different ones', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  const found = [await freePort(port), await freePort(port)];
  expect(new Set([port, ...found]).size).toBe(3);
  other.close();
});
