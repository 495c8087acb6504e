/**
 * The kinds of failure that a request can end in, and predicates that tell them apart. Callers use
 * the predicates; only `isTimeout` looks at an error's message.
 */
import type { DeviceId, UserId } from '#/base/ids';

/** A request that reached the server and was refused. */
export class ApiError extends Error {
  override name = 'ApiError';
  /** Whole seconds that the server asks to wait. */
  retryAfter?: number;
  /** The renewal of the sign-in got no answer, so this request was never sent. */
  isUnsent?: boolean;
  /** With the code "devices_changed": every device that must get a copy. */
  devices?: { userId: UserId; deviceId: DeviceId }[];
  /** With the code "members_without_keys": the members who have no device yet. */
  userIds?: UserId[];

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    retryAfter?: number,
  ) {
    super(message);
    if (retryAfter !== undefined) this.retryAfter = retryAfter;
  }
}

/** No answer came, because the transport failed. Always worth another try. */
export class NetworkError extends TypeError {
  override name = 'NetworkError';
  /** The cause is on this device; the error only passes like a lost connection. */
  readonly isLocal: boolean = false;

  constructor(message = 'network request failed') {
    super(message);
  }
}

/** A response body that should have been JSON could not be parsed. */
export class BodyParseError extends Error {
  override name = 'BodyParseError';
}

function named(name: string, message: string): Error {
  const error = new Error(message);
  error.name = name;
  return error;
}

/** Cancelled work; callers end silently. */
export const abortError = (message = 'aborted') => named('AbortError', message);

export const timeoutError = () => named('TimeoutError', 'request timed out');

const nameOf = (error: unknown) =>
  typeof error === 'object' && error !== null ? (error as { name?: unknown }).name : undefined;

export const isAbortError = (error: unknown) => nameOf(error) === 'AbortError';

export function isTimeout(error: unknown): boolean {
  if (nameOf(error) === 'TimeoutError') return true;
  return isAbortError(error) && String((error as Error).message).includes('timed out');
}

/** No answer came, so how long to wait before the next try is up to the app. */
export const isUnanswered = (error: unknown) =>
  isTimeout(error) || (error instanceof NetworkError && !error.isLocal);

export function isTransient(error: unknown): boolean {
  if (error instanceof NetworkError || isTimeout(error)) return true;
  return error instanceof ApiError && (error.status === 429 || error.status >= 500);
}

/** The server will never accept this request, so retrying is pointless. */
export function isFinalRefusal(error: unknown): error is ApiError {
  if (!(error instanceof ApiError) || error.status < 400 || error.status > 499) return false;
  return error.status !== 401 && error.status !== 408 && error.status !== 429;
}

/** The server has no media room for calls. */
export const hasNoMedia = (error: unknown) =>
  error instanceof ApiError && error.status === 503 && error.code === 'livekit_not_configured';
