/**
 * The sign-in client: the steps of signing in, a valid token for every other client, and the
 * account's own settings. Each operation belongs to the account that was signed in at its start.
 */

import { ApiError } from '#/base/errors';
import { asRecord } from '#/base/json';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';
import { getLocale } from '#/i18n/locale';
import { listIn } from '#/net/http/answers';
import { fetchT } from '#/net/http/timedFetch';
import type { AuthClient, LinkCode } from '#/net/types';
import { accountOperations } from './accountOperations';
import { contactOf, createAuthRequests } from './authRequests';
import { createSessionState, type SessionStore } from './sessionState';
import { TwoStepRequired } from './signInErrors';
import { createTokenRefresh } from './tokenRefresh';
import { isFresh, sessionFrom } from './tokens';

export interface AuthOptions {
  baseUrl: string;
  store: SessionStore;
  /** The name of this device in the account's list of devices. */
  deviceLabel?(): string;
}

const CHANNELS_MS = 10_000;
const RECHECK_GAP_MS = 20_000;

export function createAuthClient({ baseUrl, store, deviceLabel }: AuthOptions): AuthClient {
  const send = createAuthRequests(baseUrl);
  const state = createSessionState(store);
  const tokens = createTokenRefresh(state, send);
  let recheckGap = NO_WAIT;

  async function getAccessToken(): Promise<string | null> {
    const session = await state.load();
    if (!session || isFresh(session)) return session?.accessToken ?? null;
    return (await tokens.refresh(session))?.accessToken ?? null;
  }

  const enter = async (answer: unknown) => (await state.save(sessionFrom(answer), true)).user;

  return {
    session: state.session,
    onSessionEnd: state.onEnd,
    onChange: state.onChange,
    storageUnread: state.isUnread,
    user: async () => (await state.load())?.user ?? null,
    getAccessToken,
    async recheck() {
      if (isWaiting(recheckGap)) return;
      const session = await state.load();
      if (!session) return;
      recheckGap = waitFor(RECHECK_GAP_MS);
      // The refresh handles its own failure, by signing out or backing off.
      await tokens.refresh(session).catch(() => {});
    },
    async logout() {
      const owner = state.session().signal;
      const session = await state.load();
      state.check(owner);
      let token = session?.accessToken;
      if (session && !isFresh(session) && !tokens.isRunning()) {
        // Signing out must work offline, so it continues without a token.
        token = (await tokens.refresh(session).catch(() => null))?.accessToken;
        // If the refresh was refused, it has already signed the user out.
        if (!token && !(await state.load())) return;
      }
      state.check(owner);
      await state.drop();
      // The user is already signed out locally, and the tokens are gone, so there can be no retry.
      if (token) await send('POST', '/v1/auth/logout', { body: {}, token }).catch(() => {});
    },

    async channels() {
      const response = await fetchT(`${baseUrl}/v1/auth/channels`, { timeoutMs: CHANNELS_MS });
      if (!response.ok) throw new ApiError(response.status, 'error', response.statusText);
      // An unreadable body counts as a list without channels.
      const answer = asRecord(await response.json().catch(() => ({})));
      return { phone: listIn<string>(answer, 'phone'), email: listIn<string>(answer, 'email') };
    },
    async requestOtp(contact, channel) {
      const body = { ...contactOf(contact), channel, locale: getLocale() };
      return ((await send('POST', '/v1/auth/otp', { body })) ?? {}) as LinkCode;
    },
    async verify(contact, code) {
      const body = { ...contactOf(contact), code, device: deviceLabel?.() || undefined };
      const answer = await send('POST', '/v1/auth/verify', { body });
      const { twoStep, ticket } = asRecord(answer);
      if (twoStep && typeof ticket === 'string') throw new TwoStepRequired(ticket);
      return enter(answer);
    },
    verifyTwoStep: async (ticket, password) =>
      enter(await send('POST', '/v1/auth/two-step', { body: { ticket, password } })),

    ...accountOperations({ baseUrl, send, state, getAccessToken }),
  };
}
