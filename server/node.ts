/**
 * Serves the service over HTTP, as middleware for the development server or as a standalone server.
 * The test switches get a separate listener on the loopback address, which no proxy forwards and no
 * web page can reach.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo, Server } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from './core/refusal';
import type { Service } from './handler';

const ours = /^\/(v1|healthz|legal|changelog\.html)(\/|\?|$)/;

export type NodeHandler = (req: IncomingMessage, res: ServerResponse, next: () => void) => void;

/** Answers what belongs to the service and passes on everything else. */
export function nodeHandler(service: Service): NodeHandler {
  return (req, res, next) => {
    if (!ours.test(req.url ?? '')) return next();
    // To the client, any failure here (including a dropped response) looks like a broken
    // connection.
    serve(service, req, res).catch(() => res.destroy());
  };
}

async function serve(service: Service, req: IncomingMessage, res: ServerResponse): Promise<void> {
  const gone = new AbortController();
  res.on('close', () => gone.abort());
  const response = await service.handle(toRequest(req, gone.signal));
  res.statusCode = response.status;
  response.headers.forEach((value, name) => {
    res.setHeader(name, value);
  });
  res.flushHeaders();
  if (!response.body) return void res.end();
  await pipeline(Readable.fromWeb(response.body as Parameters<typeof Readable.fromWeb>[0]), res);
}

function toRequest(req: IncomingMessage, signal: AbortSignal): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(req.headers)) {
    if (value !== undefined && !name.startsWith(':')) headers.set(name, String(value));
  }
  const method = req.method ?? 'GET';
  const hasBody = method !== 'GET' && method !== 'HEAD';
  const body = hasBody ? (Readable.toWeb(req) as unknown as BodyInit) : undefined;
  // Node requires `duplex` for a streamed body, but the DOM types don't declare it.
  const init = { method, headers, body, signal, duplex: 'half' } as RequestInit;
  return new Request(`http://localhost${req.url}`, init);
}

export interface Listening {
  port: number;
  close(): Promise<void>;
}

export interface ListenOptions {
  /** 0 picks any free port. */
  port?: number;
  /** Serves https with this certificate. */
  tls?: { key: string; cert: string };
}

/** The service on a port of its own. */
export function listen(service: Service, { port = 0, tls }: ListenOptions = {}) {
  const handle = nodeHandler(service);
  const onRequest = (req: IncomingMessage, res: ServerResponse) =>
    handle(req, res, () => {
      res.statusCode = 404;
      res.end();
    });
  return started(tls ? createSecureServer(tls, onRequest) : createServer(onRequest), port);
}

export function listenForSwitches(service: Service, port = 0): Promise<Listening> {
  const server = createServer(async (req, res) => {
    const local = (server.address() as AddressInfo).port;
    const hosts = [`127.0.0.1:${local}`, `localhost:${local}`];
    const reply = await switchReply(service, req, hosts);
    res.writeHead(reply.status, { 'Content-Type': 'application/json' });
    res.end(await reply.text());
  });
  return started(server, port);
}

async function switchReply(service: Service, req: IncomingMessage, hosts: string[]) {
  if (req.headers.origin !== undefined || !hosts.includes(req.headers.host ?? '')) {
    return new Refusal('forbidden', { message: 'only for tests on this machine' }).toResponse();
  }
  try {
    const chunks: Buffer[] = [];
    for await (const chunk of req) chunks.push(chunk);
    const sent = Buffer.concat(chunks).toString();
    const path = (req.url ?? '/').split('?')[0] ?? '/';
    if ((req.method === 'GET') !== (path === '/log')) return new Refusal('not_found').toResponse();
    const result = await service.control(path, sent ? JSON.parse(sent) : {});
    return Response.json(result ?? {});
  } catch (error) {
    if (error instanceof Refusal) return error.toResponse();
    return new Refusal('invalid_request', { message: String(error) }).toResponse();
  }
}

function started(server: Server, port: number): Promise<Listening> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      resolve({
        port: (server.address() as AddressInfo).port,
        close: () =>
          new Promise((closed) => {
            server.close(() => closed());
            (server as { closeAllConnections?: () => void }).closeAllConnections?.();
          }),
      });
    });
  });
}
