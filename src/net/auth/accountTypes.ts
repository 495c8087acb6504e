/** The sign-in client as the app sees it. */
import type { UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { AccountUser, BotToken, CodeChannels, DeviceSession } from '#/net/records';

/** The signal aborts, and is replaced by a new one, whenever the signed-in identity changes. */
export interface AccountSession {
  readonly signal: AbortSignal;
  /** Undefined before the stored sign-in was first read, null while nobody is signed in. */
  readonly userId: UserId | null | undefined;
}

export interface LinkCode {
  /** Seconds before another code may be asked for. */
  retryAfter?: number;
}

export interface AuthClient {
  session(): AccountSession;
  /** Runs right after the old account's signal has aborted. */
  onSessionEnd(listener: () => void): Off;
  /** Every change of the stored user; null after signing out. */
  onChange(listener: (user: AccountUser | null) => void): Off;
  /** The secure store did not answer at the last read: not the same as signed out. */
  storageUnread(): boolean;
  user(): Promise<AccountUser | null>;
  /** Renewed when it ends within 30 seconds; null when signed out. */
  getAccessToken(): Promise<string | null>;
  /** After a refused token: renews it, at most once in 20 seconds. */
  recheck(): Promise<void>;
  logout(): Promise<void>;

  channels(): Promise<CodeChannels>;
  /** `contact` with an at sign is an e-mail address, else a phone number; the same below. */
  requestOtp(contact: string, channel?: string): Promise<LinkCode>;
  /** Fails with `TwoStepRequired` when the account has a password too. */
  verify(contact: string, code: string): Promise<AccountUser>;
  verifyTwoStep(ticket: string, password: string): Promise<AccountUser>;

  me(): Promise<AccountUser>;
  setName(name: string): Promise<void>;
  setProfile(fields: { username?: string; bio?: string }): Promise<AccountUser>;
  setAvatar(bytes: Uint8Array, type: string): Promise<string>;
  removeAvatar(): Promise<void>;
  setTwoStep(password: string): Promise<AccountUser>;
  clearTwoStep(password: string): Promise<AccountUser>;
  deleteAccount(password?: string): Promise<void>;
  requestLink(contact: string, channel?: string): Promise<LinkCode>;
  /** Resolves to the stored user, including the newly linked contact. */
  verifyLink(contact: string, code: string): Promise<AccountUser>;
  unlink(kind: 'phone' | 'email'): Promise<AccountUser>;

  sessions(): Promise<DeviceSession[]>;
  revokeSession(id: string): Promise<void>;
  /** How many were signed out. */
  revokeOtherSessions(): Promise<number>;
  botTokens(): Promise<BotToken[]>;
  /** The answer holds the token's text, which is shown once. */
  createBotToken(label: string, days: number, password?: string): Promise<{ token: string }>;
  revokeBotToken(id: string): Promise<void>;
}
