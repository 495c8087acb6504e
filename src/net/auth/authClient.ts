/**
 * The sign-in client: the steps of signing in, a valid token for every other client, and the
 * account's own settings. Each operation belongs to the account that was signed in at its start.
 */
import { ApiError } from '#/base/errors';
import { getLocale } from '#/i18n/locale';
import { listIn, member, neededIn } from '#/net/http/answers';
import { path } from '#/net/http/path';
import { asRecord, readRefusal, signInRequired } from '#/net/http/refusal';
import { fetchT } from '#/net/http/timedFetch';
import type { AccountUser, AuthClient, BotToken, DeviceSession, LinkCode } from '#/net/types';
import { createAuthRequests } from './authRequests';
import { createSessionState, type SessionStore } from './sessionState';
import { TwoStepRequired } from './signInErrors';
import { createTokenRefresh } from './tokenRefresh';
import { checkedUser, isFresh, sessionFrom } from './tokens';

export interface AuthOptions {
  baseUrl: string;
  store: SessionStore;
  /** The name of this device in the account's list of devices. */
  deviceLabel?(): string;
}

/** In the order in which the sign-in screen offers them. */
export const PHONE_CHANNELS = ['whatsapp', 'telegram', 'sms'];

const AVATAR_MS = 60_000;
const CHANNELS_MS = 10_000;
const RECHECK_GAP_MS = 20_000;

const contactOf = (text: string) => (text.includes('@') ? { email: text } : { phone: text });

export function createAuthClient({ baseUrl, store, deviceLabel }: AuthOptions): AuthClient {
  const send = createAuthRequests(baseUrl);
  const state = createSessionState(store);
  const tokens = createTokenRefresh(state, send);
  let lastRecheck = Number.NEGATIVE_INFINITY;

  async function getAccessToken(): Promise<string | null> {
    const session = await state.load();
    if (!session || isFresh(session)) return session?.accessToken ?? null;
    return (await tokens.refresh(session))?.accessToken ?? null;
  }

  /** The account at the start of an operation, with its token. */
  async function signedIn() {
    const owner = state.session().signal;
    const token = await getAccessToken();
    if (!token) throw signInRequired();
    state.check(owner);
    return { owner, token };
  }

  async function request(method: string, path: string, body?: unknown) {
    const { owner, token } = await signedIn();
    const answer = await send(method, path, { body, token, signal: owner });
    state.check(owner);
    return { owner, answer };
  }

  /** For requests that answer with the whole account. */
  async function updateAccount(method: string, path: string, body?: unknown) {
    const { owner, answer } = await request(method, path, body);
    return state.updateUser(owner, () => checkedUser(answer));
  }

  const merge = (owner: AbortSignal, fields: Partial<AccountUser>, isQuiet?: boolean) =>
    state.updateUser(owner, (user) => ({ ...(user as AccountUser), ...fields }), isQuiet);

  const enter = async (answer: unknown) => (await state.save(sessionFrom(answer), true)).user;

  return {
    session: state.session,
    onSessionEnd: state.onEnd,
    onChange: state.onChange,
    storageUnread: state.isUnread,
    user: async () => (await state.load())?.user ?? null,
    getAccessToken,
    async recheck() {
      // Use the absolute difference, because the clock may have been set back.
      if (Math.abs(Date.now() - lastRecheck) < RECHECK_GAP_MS) return;
      const session = await state.load();
      if (!session) return;
      lastRecheck = Date.now();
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

    me: () => updateAccount('GET', '/v1/me'),
    async setName(name) {
      const owner = state.session().signal;
      const token = await getAccessToken();
      if (!token) return;
      state.check(owner);
      await send('PATCH', '/v1/me', { body: { name }, token, signal: owner });
      // Don't notify listeners: the caller already shows the new name.
      await merge(owner, { name }, true);
    },
    setProfile: (fields) => updateAccount('PATCH', '/v1/me', fields),
    async setAvatar(bytes, type) {
      const { owner, token } = await signedIn();
      const response = await fetchT(`${baseUrl}/v1/me/avatar`, {
        method: 'PUT',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': type },
        body: bytes as BodyInit,
        signal: owner,
        timeoutMs: AVATAR_MS,
      });
      if (!response.ok) throw await readRefusal(response, { waitsOn: [] });
      const avatar = member<string>(asRecord(await response.json().catch(() => ({}))), 'avatar');
      if (!avatar) throw new ApiError(response.status, 'error', response.statusText);
      await merge(owner, { avatar });
      return avatar;
    },
    async removeAvatar() {
      const { owner } = await request('DELETE', '/v1/me/avatar');
      await merge(owner, { avatar: undefined });
    },
    setTwoStep: (password) => updateAccount('PUT', '/v1/me/two-step', { password }),
    clearTwoStep: (password) => updateAccount('DELETE', '/v1/me/two-step', { password }),
    async deleteAccount(password = '') {
      await request('DELETE', '/v1/me', { password });
      await state.drop();
    },
    async requestLink(contact, channel) {
      const body = { ...contactOf(contact), channel, locale: getLocale() };
      return ((await request('POST', '/v1/me/identity/otp', body)).answer ?? {}) as LinkCode;
    },
    async verifyLink(contact, code) {
      const body = { ...contactOf(contact), code };
      const { owner, answer } = await request('POST', '/v1/me/identity/verify', body);
      return merge(owner, asRecord(answer));
    },
    unlink: (kind) => updateAccount('DELETE', path`/v1/me/identity/${kind}`),

    sessions: async () =>
      listIn<DeviceSession>((await request('GET', '/v1/sessions')).answer, 'sessions'),
    async revokeSession(id) {
      await request('DELETE', path`/v1/sessions/${id}`);
    },
    revokeOtherSessions: async () =>
      member<number>((await request('POST', '/v1/sessions/revoke-others')).answer, 'revoked') ?? 0,
    botTokens: async () =>
      listIn<BotToken>((await request('GET', '/v1/me/tokens')).answer, 'tokens'),
    async createBotToken(label, days, password) {
      const body = { label, days, password: password || undefined };
      const { answer } = await request('POST', '/v1/me/tokens', body);
      return { token: neededIn<string>(answer, 'token') };
    },
    async revokeBotToken(id) {
      await request('DELETE', path`/v1/me/tokens/${id}`);
    },
  };
}
