/** The stored sign-in as the secure store keeps it, and the server's answers that make one. */

import { BodyParseError } from '#/base/errors';
import { asRecord, parseRecord } from '#/base/json';
import type { Wait } from '#/base/wait';
import { checksOf, identified, text } from '#/model/checks/members';
import type { AccountUser } from '#/net/types';

/**
 * The back-off after a failed refresh. It is stored with the session so that it survives a restart.
 */
export interface RefreshHold {
  wait: Wait;
  /** Consecutive failures. */
  failures: number;
  /** The HTTP status of the failed refresh, or 503 when there was no response. */
  status: number;
  code: string;
  isUnanswered?: boolean;
}

export interface StoredSession {
  accessToken: string;
  refreshToken: string;
  /** Milliseconds since the epoch. */
  expiresAt: number;
  user: AccountUser;
  refreshRetry?: RefreshHold;
}

const accountUser = identified<AccountUser>(
  'id',
  checksOf<AccountUser>({
    name: text(),
    username: text(),
    bio: text(),
    avatar: text(),
    phone: text(),
    email: text(),
  }),
);

export function checkedUser(value: unknown): AccountUser {
  const user = accountUser(value);
  if (!user) throw new BodyParseError('the answer is no account');
  return user;
}

export function sessionFrom(answer: unknown): StoredSession {
  const { accessToken, refreshToken, expiresIn, user } = asRecord(answer);
  if (
    typeof accessToken !== 'string' ||
    typeof refreshToken !== 'string' ||
    typeof expiresIn !== 'number'
  ) {
    throw new BodyParseError('the answer holds no tokens');
  }
  const expiresAt = Date.now() + expiresIn * 1000;
  return { accessToken, refreshToken, expiresAt, user: checkedUser(user) };
}

export function parseSession(json: string | null): StoredSession | null {
  const stored = parseRecord(json);
  const user = accountUser(stored?.user);
  return user ? ({ ...stored, user } as StoredSession) : null;
}

const LEAST_LEFT_MS = 30_000;

export const isFresh = (session: StoredSession): boolean =>
  session.expiresAt - Date.now() > LEAST_LEFT_MS;
