/** Leads a direct call through UDP forwarders on loopback, so that a journey can cut its line. */
import { createSocket, type RemoteInfo, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { Page } from '@playwright/test';

const LOOPBACK = '127.0.0.1';

async function forwardTo(port: number): Promise<Socket> {
  const socket = createSocket('udp4');
  let caller: RemoteInfo | undefined;
  socket.on('message', (packet, from) => {
    if (from.port !== port) caller = from;
    const to = from.port === port ? caller?.port : port;
    if (to) socket.send(packet, to, LOOPBACK);
  });
  socket.bind(0, LOOPBACK).unref();
  await once(socket, 'listening');
  return socket;
}

/** Only the callee's loopback candidates get through. Candidates after a cut get a new line. */
export async function forwardCall(caller: Page, callee: Page) {
  const sockets: Socket[] = [];
  for (const page of [caller, callee]) {
    await page.route('**/v1/calls/*/signal', async (route) => {
      const body = route.request().postDataJSON();
      if (body.kind !== 'ice') return route.continue();
      const [address, port] = body.data.candidate.match(/ udp \d+ 127\.0\.0\.1 (\d+) /) ?? [];
      if (page === caller || !address) return route.fulfill({ status: 204 });
      const socket = await forwardTo(Number(port));
      sockets.push(socket);
      body.data.candidate = body.data.candidate.replace(
        ` ${port} typ`,
        ` ${socket.address().port} typ`,
      );
      return route.continue({ postData: body });
    });
  }
  return {
    cut() {
      for (const socket of sockets.splice(0)) socket.close();
    },
  };
}
