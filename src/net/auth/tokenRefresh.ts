/**
 * Refreshes the session's tokens, with one request shared by all waiting callers. Only a definite
 * refusal signs the user out; other failures are retried with back-off.
 */
import { ApiError, BodyParseError, isTransient, isUnanswered } from '#/base/errors';
import { serverWait } from '#/base/retry';
import { longerWait, msLeft, waitFor } from '#/base/wait';
import { getMaintenance } from '#/net/notices/maintenance';
import type { SendAuth } from './authRequests';
import type { SessionState } from './sessionState';
import { isFresh, type RefreshHold, type StoredSession, sessionFrom } from './tokens';

const REFUSED_WAIT_MS = 1_800_000;
const FIRST_WAIT_MS = 2_000;
const PASSING_WAIT_MS = 60_000;
/**
 * Caps the back-off while no answer comes. Every request waits for the token, so with a longer one
 * "Try again" would do nothing once the connection is back.
 */
const UNANSWERED_WAIT_MS = 5_000;

function holdAfter(error: unknown, previous?: RefreshHold): RefreshHold {
  const failures = (previous?.failures ?? 0) + 1;
  const isPassing =
    isTransient(error) ||
    error instanceof BodyParseError ||
    (error instanceof ApiError && error.status === 408);
  const longest = isUnanswered(error) ? UNANSWERED_WAIT_MS : PASSING_WAIT_MS;
  const step = Math.min(longest, FIRST_WAIT_MS * 2 ** (failures - 1));
  return {
    wait: longerWait(waitFor(isPassing ? step : REFUSED_WAIT_MS), serverWait(error)),
    failures,
    status: error instanceof ApiError ? error.status : 503,
    code: error instanceof ApiError ? error.code : 'unavailable',
    isUnanswered: isUnanswered(error) || undefined,
  };
}

/** The user is told that everything works again after maintenance, so the back-off ends with it. */
const isMaintenanceOver = ({ code }: RefreshHold) => code === 'maintenance' && !getMaintenance().on;

export function createTokenRefresh(state: SessionState, send: SendAuth) {
  /** Also in memory: writing it to the store may fail. */
  let held: { refreshToken: string; hold: RefreshHold } | undefined;
  let running: Promise<StoredSession | null> | undefined;
  state.onEnd(() => {
    held = undefined;
  });

  function holdOf({ refreshToken, refreshRetry }: StoredSession): RefreshHold | undefined {
    if (held?.refreshToken !== refreshToken) held = undefined;
    if (!held) return refreshRetry;
    return refreshRetry && msLeft(refreshRetry.wait) >= msLeft(held.hold.wait)
      ? refreshRetry
      : held.hold;
  }

  async function refused(tried: StoredSession): Promise<StoredSession | null> {
    const stored = await state.reload();
    if (stored && stored.refreshToken !== tried.refreshToken) return stored;
    await state.drop();
    return null;
  }

  async function renew(wanted: StoredSession): Promise<StoredSession | null> {
    const begunIn = state.generation();
    const isOvertaken = () => state.generation() !== begunIn;
    const stored = await state.reload();
    if (isOvertaken() || !stored) return null;
    if (stored.refreshToken !== wanted.refreshToken && isFresh(stored)) return stored;

    const { refreshToken } = stored;
    const hold = holdOf(stored);
    const waitMs = hold && !isMaintenanceOver(hold) ? msLeft(hold.wait) : 0;
    if (hold && waitMs > 0) {
      const seconds = Math.ceil(waitMs / 1000);
      const error = new ApiError(hold.status, hold.code, 'session refresh is waiting', seconds);
      throw Object.assign(error, hold.isUnanswered && { isUnsent: true });
    }

    let renewed: StoredSession;
    try {
      renewed = sessionFrom(await send('POST', '/v1/auth/refresh', { body: { refreshToken } }));
    } catch (error) {
      if (isOvertaken()) throw error;
      if (error instanceof ApiError && [400, 401].includes(error.status)) return refused(stored);
      const next = holdAfter(error, hold);
      held = { refreshToken, hold: next };
      await state.holdRefresh(refreshToken, next);
      throw error;
    }
    if (isOvertaken()) {
      // These tokens will never be used, so end their session on the server.
      void send('POST', '/v1/auth/logout', { body: {}, token: renewed.accessToken }).catch(
        () => {},
      );
      return null;
    }
    held = undefined;
    return state.save(renewed, false);
  }

  return {
    isRunning: () => running !== undefined,
    refresh(wanted: StoredSession): Promise<StoredSession | null> {
      running ??= renew(wanted).finally(() => {
        running = undefined;
      });
      return running;
    },
  };
}
