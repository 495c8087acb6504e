/** The state of the test switches (faults, maintenance, refused streams) and the request log. */
import type { Incoming } from '../core/routes';

export interface Fault {
  method?: string;
  /** A path; `*` stands for anything. */
  path: string;
  times: number;
  delayMs?: number;
  status?: number;
  code?: string;
  retryAfter?: number;
  /** The request is processed, then the connection is cut without a response. */
  lose?: boolean;
}

export interface StreamRefusal {
  userId?: string;
  status: number;
  times: number;
  retryAfter?: number;
}

export interface LoggedRequest {
  at: string;
  method: string;
  path: string;
  userId?: string;
  /** Absent when the answer was lost. */
  status?: number;
  body?: unknown;
}

export interface Switches {
  faults: Fault[];
  streamRefusals: StreamRefusal[];
  /** The notice while maintenance is on. */
  maintenance?: string;
  log: LoggedRequest[];
}

export const createSwitches = (): Switches => ({ faults: [], streamRefusals: [], log: [] });

const longestLog = 10_000;
const secretNames = /^(accessToken|refreshToken|token|password|code|ticket)$/;

export function writeLog(switches: Switches, entry: LoggedRequest): LoggedRequest {
  switches.log.push(entry);
  if (switches.log.length > longestLog) switches.log.splice(0, longestLog / 10);
  return entry;
}

/** The request body for the log, with credentials masked. */
export function loggedBody({ headers, bytes }: Incoming): unknown {
  if (bytes.length === 0) return undefined;
  if (!headers.get('Content-Type')?.startsWith('application/json')) return `${bytes.length} bytes`;
  try {
    return JSON.parse(new TextDecoder().decode(bytes), (name, value) =>
      secretNames.test(name) ? '…' : value,
    );
  } catch {
    return 'not JSON';
  }
}

/** Returns the fault for this request, if any, and counts it as used. */
export function takeFault(switches: Switches, method: string, path: string): Fault | undefined {
  const fault = switches.faults.find(
    (one) => one.times > 0 && (!one.method || one.method === method) && matches(one.path, path),
  );
  if (fault) fault.times -= 1;
  return fault;
}

function matches(pattern: string, path: string): boolean {
  const parts = pattern.split('*').map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}$`).test(path);
}

export function takeStreamRefusal(switches: Switches, userId: string): StreamRefusal | undefined {
  const refusal = switches.streamRefusals.find(
    (one) => one.times > 0 && (!one.userId || one.userId === userId),
  );
  if (refusal) refusal.times -= 1;
  return refusal;
}
