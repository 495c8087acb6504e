/**
 * The whole service as one function from a `Request` to a `Response`. It needs no socket, so the
 * development server and the tests call the same code. Like `fetch`, it rejects when the caller
 * aborts or a test switch drops the response.
 */

import { userIdOf } from './account/sessions';
import { runSwitch } from './control/control';
import { createScriptedPeople } from './control/scripted';
import {
  createSwitches,
  loggedBody,
  type Switches,
  takeFault,
  takeStreamRefusal,
  writeLog,
} from './control/switches';
import type { Clock } from './core/clock';
import { allowOtherOrigins, answerPreflight } from './core/crossOrigin';
import { dispatch } from './core/dispatch';
import { Refusal } from './core/refusal';
import type { Incoming } from './core/routes';
import { createState, type StateOptions } from './core/state';
import type { State } from './types';

export interface ServiceOptions extends StateOptions {
  /** Allows cross-origin requests, as a server on its own domain must. */
  crossOrigin?: boolean;
}

export interface Service {
  handle(request: Request): Promise<Response>;
  /** The switches for tests; `/log` gives the requests seen. */
  control(path: string, body?: unknown): Promise<unknown>;
  clock: Clock;
  state: State;
  /** Closes all event streams and cancels all timers. */
  close(): void;
}

/** The request may have been carried out, but its answer never arrives. */
class AnswerLost extends TypeError {
  constructor() {
    super('connection lost');
  }
}

export function createService(options: ServiceOptions = {}): Service {
  const state = createState(options);
  const switches = createSwitches();
  const people = createScriptedPeople(state);

  async function handle(request: Request): Promise<Response> {
    if (options.crossOrigin && request.method === 'OPTIONS') return answerPreflight();
    request.signal.throwIfAborted();
    const work = processRequest(state, switches, request);
    const response = await untilAborted(work, request.signal);
    response.headers.set('Date', new Date(state.clock.now()).toUTCString());
    if (options.crossOrigin) allowOtherOrigins(response.headers);
    return response;
  }

  return {
    handle,
    control: (path, body) => runSwitch({ state, switches, people }, path, body),
    clock: state.clock,
    state,
    close() {
      for (const stream of [...state.streams]) stream.bye();
      state.clock.reset();
    },
  };
}

async function processRequest(
  state: State,
  switches: Switches,
  request: Request,
): Promise<Response> {
  const incoming: Incoming = {
    method: request.method,
    url: new URL(request.url),
    headers: request.headers,
    bytes: new Uint8Array(await request.arrayBuffer()),
    signal: request.signal,
  };
  const { method, url, headers } = incoming;
  const userId = userIdOf(state, headers);
  const entry = writeLog(switches, {
    at: new Date(state.clock.now()).toISOString(),
    method,
    path: url.pathname + url.search,
    userId,
    body: loggedBody(incoming),
  });

  const fault = takeFault(switches, method, url.pathname);
  if (fault?.delayMs) await new Promise((resolve) => setTimeout(resolve, fault.delayMs));
  const refusal = refusalOf(switches, url.pathname, userId) ?? (fault && faultRefusal(fault));
  const response = refusal ?? dispatch(state, incoming);
  if (fault?.lose) {
    void response.body?.cancel();
    throw new AnswerLost();
  }
  entry.status = response.status;
  return response;
}

function refusalOf(switches: Switches, path: string, userId?: string): Response | undefined {
  if (switches.maintenance !== undefined && (path.startsWith('/v1/') || path === '/healthz')) {
    const response = new Refusal('maintenance').toResponse();
    const notice = `n=${encodeURIComponent(switches.maintenance)}`;
    response.headers.set('X-Quelmor-Maintenance', notice);
    return response;
  }
  const refused = path === '/v1/events' && userId && takeStreamRefusal(switches, userId);
  return refused ? new Refusal('unavailable', refused).toResponse() : undefined;
}

function faultRefusal(fault: NonNullable<ReturnType<typeof takeFault>>): Response | undefined {
  if (!fault.status && !fault.code) return undefined;
  return new Refusal(fault.code ?? 'unavailable', fault).toResponse();
}

/** Rejects with the abort reason when the caller cancels. The request is still processed. */
function untilAborted(work: Promise<Response>, signal: AbortSignal): Promise<Response> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(signal.reason);
    if (signal.aborted) onAbort();
    signal.addEventListener('abort', onAbort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', onAbort));
  });
}
