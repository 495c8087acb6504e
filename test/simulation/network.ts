/** The simulated network between the clients and the in-process server. */
import { sleep } from '#/base/retry';
import type { Service } from '#server/handler';
import { elapsedMs, tracked } from './clock';
import { hashOf, type Random, seeded } from './random';

/** The shares are fractions of all requests, from 0 to 1. */
export interface NetworkConditions {
  /** The request never reaches the server. */
  lostRequests: number;
  /** The server carries the request out, but its answer gets lost. */
  lostAnswers: number;
  /** The answer is 429 or 503, with a Retry-After. */
  refusals: number;
  maxDelayMs: number;
}

export const RELIABLE: NetworkConditions = {
  lostRequests: 0,
  lostAnswers: 0,
  refusals: 0,
  maxDelayMs: 20,
};

export interface Traffic {
  requests: number;
  lost: number;
  refused: number;
  /** A hash over the time and address of every request: equal only if two runs went the same way. */
  fingerprint: number;
}

/** One request of a device. */
export interface Exchange {
  /** The device's id. */
  device: string;
  /** Has the server carry the request out. */
  send(): Promise<Response>;
  signal?: AbortSignal | null;
}

export interface Network {
  conditions: NetworkConditions;
  /** Carries out every request but the event streams. A test may replace it to hit a single one. */
  exchange(one: Exchange): Promise<Response>;
  readonly traffic: Traffic;
  /** By device id: until then, in the time of `elapsedMs`, none of its requests get through. */
  readonly offlineUntil: Map<string, number>;
  /** The ids of the messages whose post the server itself has refused for good. */
  readonly refusedMessages: Set<string>;
  fetch(address: string, init?: RequestInit): Promise<Response>;
}

function refusal(random: Random): Response {
  const isBusy = random() < 0.5;
  const error = { code: isBusy ? 'maintenance' : 'rate_limited', message: 'soak' };
  const headers = { 'Content-Type': 'application/json', 'Retry-After': '2' };
  return new Response(JSON.stringify({ error }), { status: isBusy ? 503 : 429, headers });
}

/** Like `fetch`, it rejects with the signal's own reason. */
export const delay = (ms: number, signal?: AbortSignal | null) =>
  sleep(ms, signal ?? undefined).catch(() => Promise.reject(signal?.reason));

function refusedMessageId(address: string, init: RequestInit | undefined, { status }: Response) {
  const isPost = init?.method === 'POST' && address.endsWith('/messages');
  if (!isPost || ![400, 403, 413].includes(status)) return undefined;
  return /m[0-9a-f]{24}/.exec(String(init.body))?.[0];
}

export function createNetwork(service: Service, seed: number): Network {
  const deviceByToken = new Map<string, string>();
  /**
   * Node links a request to the caller's signal through weak references. Unless both are kept alive,
   * the garbage collector decides whether aborting a stream reaches the server.
   */
  const streamRequests: unknown[] = [];
  const requestCounts = new Map<string, number>();

  /** Seeded by device, request and count, so that an extra request doesn't shift all the others. */
  function randomFor(device: string, address: string, method?: string): Random {
    const kind = `${device} ${method} ${address.replace(/[a-z][0-9a-f]{24}/g, '*')}`;
    const count = (requestCounts.get(kind) ?? 0) + 1;
    requestCounts.set(kind, count);
    return seeded(seed ^ hashOf(`${kind} ${count}`));
  }

  /** The event stream doesn't name its device, but it carries the same token as the other requests. */
  function deviceOf(headers: Headers): string {
    const token = headers.get('Authorization') ?? '';
    const device = headers.get('X-Device');
    if (token && device) deviceByToken.set(token, device);
    return deviceByToken.get(token) ?? '';
  }

  function lose(): never {
    network.traffic.lost += 1;
    throw new TypeError('network request failed');
  }

  async function fetch(address: string, init?: RequestInit): Promise<Response> {
    const { traffic } = network;
    const device = deviceOf(new Headers(init?.headers));
    traffic.requests += 1;
    traffic.fingerprint = hashOf(`${traffic.fingerprint} ${Date.now()} ${device} ${address}`);
    const random = randomFor(device, address, init?.method);
    const roll = random();
    await delay(1 + Math.floor(random() * network.conditions.maxDelayMs), init?.signal);
    const { lostRequests, lostAnswers, refusals } = network.conditions;
    if (roll < lostRequests || elapsedMs() < (network.offlineUntil.get(device) ?? 0)) lose();
    const isStream = address.includes('/v1/events');
    if (!isStream && roll < lostRequests + refusals) {
      traffic.refused += 1;
      return refusal(random);
    }
    const request = new Request(address, init);
    if (isStream) streamRequests.push([request, init?.signal]);
    const send = () => tracked('server', service.handle(request.clone()));
    const response = await (isStream
      ? tracked('server', service.handle(request))
      : network.exchange({ device, send, signal: init?.signal }));
    const refusedId = refusedMessageId(address, init, response);
    if (refusedId) network.refusedMessages.add(refusedId);
    if (!isStream && roll > 1 - lostAnswers) lose();
    return response;
  }

  const network: Network = {
    conditions: RELIABLE,
    exchange: ({ send }) => send(),
    traffic: { requests: 0, lost: 0, refused: 0, fingerprint: 0 },
    offlineUntil: new Map(),
    refusedMessages: new Set(),
    fetch,
  };
  return network;
}
