/** Converts an error response of the server into an `ApiError`. */

import { ApiError, BodyParseError } from '#/base/errors';
import { asRecord } from '#/base/json';
import { retryAfterOf } from '#/base/retry';
import type { TimedResponse } from './timedFetch';

export const signInRequired = () => new ApiError(401, 'unauthorized', 'sign in required');

const listOf = <T>(value: unknown): T[] => (Array.isArray(value) ? value : []);

/** `answer` may be anything that came in place of the JSON expected. */
export function refusalFrom(
  status: number,
  answer: unknown,
  fallbackMessage: string,
  retryAfter?: number,
): ApiError {
  const body = asRecord(answer);
  const { code, message } = asRecord(body.error);
  const error = new ApiError(
    status,
    typeof code === 'string' && code ? code : 'error',
    typeof message === 'string' && message ? message : fallbackMessage,
    retryAfter,
  );
  if (error.code === 'devices_changed') error.devices = listOf(body.devices);
  if (error.code === 'members_without_keys') error.userIds = listOf(body.userIds);
  return error;
}

/**
 * Rejects with a lost connection if the answer breaks off.
 * `waitsOn`: the statuses whose Retry-After counts; all of them when left out.
 */
export async function readRefusal(
  response: TimedResponse,
  { waitsOn }: { waitsOn?: number[] | null } = {},
): Promise<ApiError> {
  const answer = await response.json().catch((error) => {
    // A proxy's error page is not JSON; the status alone then describes the refusal.
    if (error instanceof BodyParseError) return {};
    // The reason for the refusal got lost, and without it the caller would draw the wrong conclusion.
    throw error;
  });
  const hasWait = !waitsOn || waitsOn.includes(response.status);
  const retryAfter = hasWait ? retryAfterOf(response) : undefined;
  return refusalFrom(response.status, answer, response.statusText, retryAfter);
}

/** For binary transfers, whose error responses have no useful body. */
export const plainRefusal = (response: TimedResponse) =>
  new ApiError(response.status, 'error', response.statusText);
