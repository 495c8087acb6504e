/**
 * What a direct connection exchanges with the server: it posts its own signals, polls for those of
 * the other end, and sends the heartbeat. It belongs to one `P2PConnection` and ends with it.
 */
import { isTransient } from '#/base/errors';
import { serverWait } from '#/base/retry';
import { isWaiting, longerWait, NO_WAIT, waitFor } from '#/base/wait';
import { isCallOver } from '#/calls/session/endTexts';
import type { CallSignal, PingReport } from '#/net/records';
import { createSyncLoop } from '#/net/stream/syncLoop';
import type { P2PCallSession } from '#/net/types';

const POLL_CONNECTING_MS = 600;
const POLL_CONNECTED_MS = 4000;
const POLL_BACKOFF_CAP_MS = 8000;
const HEARTBEAT_MS = 15_000;

export interface SignallingOptions {
  session: P2PCallSession;
  devUser: string;
  callId: string;
  isActive(): boolean;
  /** The reported status is "connected". */
  isConnected(): boolean;
  /** How many transient failures in a row are tolerated right now. */
  patience(): number;
  onSignal(signal: CallSignal): Promise<void>;
  onMovedToRoom(): void;
  onGiveUp(): void;
}

const jittered = (ms: number) => ms * (0.85 + 0.3 * Math.random());

export function createSignalling(options: SignallingOptions) {
  const { session, devUser, callId, isActive } = options;
  const loop = createSyncLoop(poll, 0);
  let isPolling = false;
  let after = 0;
  let pollFailures = 0;
  /** Holds back both the poll and the heartbeat. */
  let wait = NO_WAIT;
  let heartbeat: ReturnType<typeof setInterval> | undefined;
  let isPinging = false;
  let pingGap = NO_WAIT;
  let pingFailures = 0;

  function noteFailure(error: unknown, failuresInARow: number): void {
    wait = longerWait(wait, serverWait(error));
    loop.holdDuring(wait);
    if (!isTransient(error) || failuresInARow > options.patience()) options.onGiveUp();
  }

  async function readSignals(): Promise<void> {
    const { signals, transport } = await session.signals(devUser, callId, after);
    if (!isActive()) return;
    pollFailures = 0;
    for (const signal of signals) {
      after = Math.max(after, signal.seq);
      await options.onSignal(signal);
    }
    if (transport === 'sfu' || transport === 'ended') loop.stop();
    if (transport === 'sfu') options.onMovedToRoom();
  }

  async function poll(): Promise<number> {
    try {
      await readSignals();
    } catch (error) {
      if (isCallOver(error) || !isActive()) loop.stop();
      else noteFailure(error, ++pollFailures);
    }
    if (pollFailures > 0) {
      return jittered(Math.min(POLL_BACKOFF_CAP_MS, POLL_CONNECTING_MS * 2 ** pollFailures));
    }
    return jittered(options.isConnected() ? POLL_CONNECTED_MS : POLL_CONNECTING_MS);
  }

  function stopHeartbeat(): void {
    clearInterval(heartbeat);
    heartbeat = undefined;
  }

  async function ping(report?: PingReport): Promise<void> {
    if (!isActive() || isPinging || isWaiting(wait)) return;
    isPinging = true;
    pingGap = waitFor(HEARTBEAT_MS);
    try {
      await session.ping(devUser, callId, report);
      pingFailures = 0;
    } catch (error) {
      if (isCallOver(error) || !isActive()) stopHeartbeat();
      else noteFailure(error, ++pingFailures);
    } finally {
      isPinging = false;
    }
  }

  return {
    async send(kind: CallSignal['kind'], data?: unknown): Promise<void> {
      try {
        if (isActive()) await session.signal(devUser, callId, kind, data);
      } catch {
        // If the call can't connect without this signal, the deadline moves it to the media room.
      }
    },
    startPolling() {
      isPolling = true;
      loop.arm(0);
    },
    startHeartbeat(report: PingReport) {
      heartbeat = setInterval(ping, HEARTBEAT_MS);
      void ping(report);
    },
    tick() {
      if (heartbeat && !isWaiting(pingGap)) void ping();
      if (isPolling && !options.isConnected()) loop.wake();
    },
    stop() {
      loop.stop();
      stopHeartbeat();
    },
  };
}

export type Signalling = ReturnType<typeof createSignalling>;
