/**
 * The route table. A path is split first and each segment decoded once; fixed segments win over
 * ids.
 */

import type { Account, Bytes, Device, Session, State } from '../types';
import type { Body } from './input';
import { refuse } from './refusal';

/** A request with its body fully read, so that handlers can be synchronous. */
export interface Incoming {
  method: string;
  url: URL;
  headers: Headers;
  bytes: Bytes;
  signal?: AbortSignal;
}

export interface OpenCall {
  state: State;
  /** The ids in the path, decoded. */
  ids: Record<string, string>;
  query: URLSearchParams;
  headers: Headers;
  body: Body;
  bytes: Bytes;
  signal?: AbortSignal;
}

export interface Call extends OpenCall {
  me: Account;
  session: Session;
  /** The calling device, once it has sent its id. */
  device?: Device;
}

/** An object becomes JSON, nothing becomes 204. */
export type Answer = object | undefined;

export interface RouteOptions {
  /** The body is bytes, not JSON. */
  raw?: boolean;
  /** Carries an entity tag and answers 304. */
  tagged?: boolean;
}

export interface Route extends RouteOptions {
  method: string;
  segments: string[];
  open: boolean;
  run: (call: Call) => Answer;
}

function toRoute(address: string, open: boolean, run: Route['run'], options?: RouteOptions): Route {
  const [method = '', path = ''] = address.split(' ');
  return { method, segments: path.split('/').slice(1), open, run, ...options };
}

export const route = (address: string, run: (call: Call) => Answer, options?: RouteOptions) =>
  toRoute(address, false, run, options);

/** Answers without a sign-in. */
export const openRoute = (
  address: string,
  run: (call: OpenCall) => Answer,
  options?: RouteOptions,
) => toRoute(address, true, run, options);

export interface Found {
  route: Route;
  ids: Record<string, string>;
}

export function createRouter(routes: Route[]): (method: string, pathname: string) => Found {
  const rank = (one: Route) => one.segments.map((s) => (s.startsWith(':') ? '1' : '0')).join('');
  const fixedFirst = [...routes].sort((a, b) => (rank(a) < rank(b) ? -1 : 1));
  const byShape = new Map<string, Route[]>();
  for (const one of fixedFirst) {
    const shape = `${one.method} ${one.segments.length}`;
    byShape.set(shape, [...(byShape.get(shape) ?? []), one]);
  }

  return (method, pathname) => {
    const segments = pathname.split('/').slice(1).map(decoded);
    const wanted = method === 'HEAD' ? 'GET' : method;
    for (const one of byShape.get(`${wanted} ${segments.length}`) ?? []) {
      const ids = idsOf(one, segments);
      if (ids) return { route: one, ids };
    }
    return refuse('not_found', { message: 'no such address' });
  };
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return refuse('invalid_request', { message: 'the path is not properly encoded' });
  }
}

function idsOf(one: Route, segments: string[]): Record<string, string> | undefined {
  const ids: Record<string, string> = {};
  for (const [index, part] of one.segments.entries()) {
    const given = segments[index] ?? '';
    if (part.startsWith(':') && given) ids[part.slice(1)] = given;
    else if (part !== given) return undefined;
  }
  return ids;
}
