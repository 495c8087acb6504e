/**
 * Detects server maintenance from the responses, and polls every 15 seconds while it lasts.
 * Requests keep failing with 503 meanwhile, and the user stays signed in.
 */

import type { Off } from '#/base/listeners';
import { createStore } from '#/base/store';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import { withoutEndSlash } from '#/base/withoutEndSlash';
import { http } from '#/platform/http';

export interface MaintenanceState {
  on: boolean;
  /** The operator's message; may be empty. */
  notice: string;
}

export const MAINTENANCE_HEADER = 'X-Quelmor-Maintenance';
export const MAINTENANCE_CHECK_MS = 15_000;
export const MAINTENANCE_MIN_GAP_MS = 5_000;
const PROBE_MS = 10_000;
const NOTICE_MAX = 200;
const PROBE_PATH = '/v1/auth/channels';

interface Answer {
  status: number;
  headers: { get(name: string): string | null };
}

interface Probe {
  controller: AbortController;
  done: Promise<void>;
}

const OFF: MaintenanceState = { on: false, notice: '' };
const state = createStore(OFF);
/** Incremented on every change, so that responses to older requests are ignored. */
let revision = 0;
let probeUrl: string | undefined;
let probe: Probe | undefined;
let probeGap = NO_WAIT;
let timer: ReturnType<typeof setInterval> | undefined;
const ignored = new Set<string>();

export const getMaintenance = state.get;
export const onMaintenance = state.subscribe;
export const maintenanceRevision = (): number => revision;

/** Answers of a server that is being left must not put the active one into maintenance. */
export function ignoreMaintenanceOf(baseUrl: string): Off {
  const prefix = `${withoutEndSlash(baseUrl)}/v1/`;
  ignored.add(prefix);
  return () => void ignored.delete(prefix);
}

function decodeNotice(value: string): string {
  try {
    return decodeURIComponent(value.replace(/^n=/, '')).slice(0, NOTICE_MAX);
  } catch {
    return '';
  }
}

function dropProbe() {
  probe?.controller.abort();
  probe = undefined;
}

function setState(next: MaintenanceState) {
  const previous = state.get();
  if (next.on === previous.on && next.notice === previous.notice) return;
  revision += 1;
  dropProbe();
  if (!(previous.on && next.on)) probeGap = NO_WAIT;
  if (next.on) timer ??= setInterval(checkMaintenance, MAINTENANCE_CHECK_MS);
  else {
    clearInterval(timer);
    timer = undefined;
  }
  state.set(next);
}

export function noteResponse(url: string, response: Answer, sentAtRevision = revision): void {
  if (sentAtRevision !== revision) return;
  const end = url.indexOf('/v1/');
  if (end < 0 || [...ignored].some((prefix) => url.startsWith(prefix))) return;
  const itsProbeUrl = url.slice(0, end) + PROBE_PATH;

  const notice = response.status === 503 ? response.headers.get(MAINTENANCE_HEADER) : null;
  if (notice !== null) {
    if (itsProbeUrl !== probeUrl) {
      revision += 1;
      dropProbe();
      probeGap = NO_WAIT;
      probeUrl = itsProbeUrl;
    }
    setState({ on: true, notice: decodeNotice(notice) });
  } else if (state.get().on && response.status < 500 && itsProbeUrl === probeUrl) {
    setState(OFF);
  }
}

async function ask(url: string, controller: AbortController) {
  const askedAt = revision;
  const limit = setTimeout(() => controller.abort(), PROBE_MS);
  try {
    const response = await http.fetch(url, { cache: 'no-store', signal: controller.signal });
    if (!controller.signal.aborted && url === probeUrl) noteResponse(url, response, askedAt);
    await response.body?.cancel();
  } catch {
    // The server is still unreachable, and the next poll asks again.
  } finally {
    clearTimeout(limit);
  }
}

/** Asks now, unless that is under way or was done less than five seconds ago. Never fails. */
export async function checkMaintenance(): Promise<void> {
  if (!state.get().on || !probeUrl) return;
  if (!probe) {
    if (isWaiting(probeGap)) return;
    probeGap = waitFor(MAINTENANCE_MIN_GAP_MS);
    const controller = new AbortController();
    const started: Probe = {
      controller,
      done: ask(probeUrl, controller).then(() => {
        if (probe !== started) return;
        probe = undefined;
        probeGap = state.get().on ? waitFor(MAINTENANCE_MIN_GAP_MS) : NO_WAIT;
      }),
    };
    probe = started;
  }
  await probe.done;
}
