/**
 * One process holds the whole service and every client, on one clock that tests move. Requests go
 * through a network that can be made bad; chance comes from a seed, so that a run can be repeated.
 */
import { createService, type Service } from '#server/handler';
import { createSoakClock, tracked } from './clock';

/** Where the clients think that the server is. */
export const ADDRESS = 'http://soak.test';
const START = Date.parse('2026-03-02T08:00:00Z');

export type Chance = () => number;

function hashOf(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return hash >>> 0;
}

/** Mulberry32: small, and the same on every machine. */
export function seeded(seed: number): Chance {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** Shares of all requests, from 0 to 1. */
export interface Weather {
  /** Never reaches the server. */
  lostRequests: number;
  /** Carried out, but the answer gets lost. */
  lostAnswers: number;
  /** Answered 429 or 503, with a wait. */
  refusals: number;
  maxDelayMs: number;
}

export const CALM: Weather = { lostRequests: 0, lostAnswers: 0, refusals: 0, maxDelayMs: 20 };

export interface World {
  service: Service;
  chance: Chance;
  weather: Weather;
  counts: { requests: number; lost: number; refused: number };
  /** Moves the clock of everything, and lets what came due finish. */
  pass(ms: number): Promise<void>;
  close(): void;
}

function refusal(chance: Chance): Response {
  const isBusy = chance() < 0.5;
  const error = { code: isBusy ? 'maintenance' : 'rate_limited', message: 'soak' };
  const headers = { 'Content-Type': 'application/json', 'Retry-After': '2' };
  return new Response(JSON.stringify({ error }), { status: isBusy ? 503 : 429, headers });
}

const delay = (ms: number, signal?: AbortSignal | null) =>
  new Promise<void>((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer);
      reject(signal!.reason);
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop);
      resolve();
    }, ms);
    if (signal?.aborted) stop();
    else signal?.addEventListener('abort', stop, { once: true });
  });

export function createWorld(seed: number): World {
  const clock = createSoakClock(START);
  const service = createService();
  const chance = seeded(seed);
  const realFetch = globalThis.fetch;
  const realRandom = Math.random;
  Math.random = seeded(seed + 1);
  const asked = new Map<string, number>();
  let weather = CALM;
  const world: World = {
    service,
    chance,
    get weather() {
      return weather;
    },
    set weather(next) {
      weather = next;
      asked.clear();
    },
    counts: { requests: 0, lost: 0, refused: 0 },
    pass: clock.pass,
    close() {
      service.close();
      globalThis.fetch = realFetch;
      Math.random = realRandom;
      clock.close();
    },
  };

  /** What befalls a request hangs on who asks for what for the how-manieth time, not on the order. */
  function fateOf(input: string, init?: RequestInit): Chance {
    const device = new Headers(init?.headers).get('X-Device') ?? '';
    const kind = `${device} ${init?.method} ${input.replace(/[a-z][0-9a-f]{24}/g, '*')}`;
    const count = (asked.get(kind) ?? 0) + 1;
    asked.set(kind, count);
    return seeded(seed ^ hashOf(`${kind} ${count}`));
  }

  async function send(input: string, init?: RequestInit): Promise<Response> {
    const { counts } = world;
    counts.requests += 1;
    const fate = fateOf(input, init);
    const roll = fate();
    const isStream = input.includes('/v1/events');
    await delay(1 + Math.floor(fate() * weather.maxDelayMs), init?.signal);
    if (roll < weather.lostRequests) {
      counts.lost += 1;
      throw new TypeError('network request failed');
    }
    if (!isStream && roll < weather.lostRequests + weather.refusals) {
      counts.refused += 1;
      return refusal(fate);
    }
    const response = await tracked('server', service.handle(new Request(input, init)));
    if (!isStream && roll > 1 - weather.lostAnswers) {
      counts.lost += 1;
      throw new TypeError('connection lost');
    }
    return response;
  }

  globalThis.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    return address.startsWith(ADDRESS) ? send(address, init) : realFetch(input, init);
  };
  return world;
}
