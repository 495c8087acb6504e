/** Requests about the signed-in account: profile, contacts, two-step password, devices and bots. */

import { asRecord } from '#/base/json';
import { getLocale } from '#/i18n/locale';
import { listIn, member, neededIn } from '#/net/http/answers';
import { AVATAR_MS, readAvatarId } from '#/net/http/avatarUpload';
import { path } from '#/net/http/path';
import { signInRequired } from '#/net/http/refusal';
import { fetchT } from '#/net/http/timedFetch';
import type { AccountUser, AuthClient, BotToken, DeviceSession, LinkCode } from '#/net/types';
import { contactOf, type createAuthRequests } from './authRequests';
import type { createSessionState } from './sessionState';
import { checkedUser } from './tokens';

/**
 * Carries out the signed-in account's own requests and brings the stored user up to date with
 * their results. An operation first takes the current session's signal as its owner, then waits
 * for a token, and passes that owner on when it stores something, so that a result is tied to the
 * account that asked. Answers with the whole account replace the stored user, while partial ones
 * are merged into it. A counter of such changes, shared by all operations of one client, lets `me`
 * notice that its answer has been overtaken.
 */
interface AccountConnection {
  baseUrl: string;
  send: ReturnType<typeof createAuthRequests>;
  state: ReturnType<typeof createSessionState>;
  getAccessToken(): Promise<string | null>;
}

/**
 * The result is spread last into the object that `createAuthClient` returns, so a method added
 * here replaces an earlier one of the same name there.
 */
export function accountOperations({ baseUrl, send, state, getAccessToken }: AccountConnection) {
  /** The account at the start of an operation, with its token. */
  async function signedIn() {
    // The signal must be read before the wait for the token. Read afterwards, it could already
    // belong to another account, and the check below would have nothing to compare.
    const owner = state.session().signal;
    const token = await getAccessToken();
    if (!token) throw signInRequired();
    state.check(owner);
    return { owner, token };
  }

  // The parameter `path` hides the imported template tag in here, so callers build the finished
  // path themselves. The owner is checked again after the answer, because the account may have
  // changed in the meantime.
  async function request(method: string, path: string, body?: unknown) {
    const { owner, token } = await signedIn();
    const answer = await send(method, path, { body, token, signal: owner });
    state.check(owner);
    return { owner, answer };
  }

  // Counts changes to the stored user, not reads: `me` calls `state.updateUser` directly, so one
  // read doesn't make another look outdated.
  let changes = 0;
  const storeChange: typeof state.updateUser = (...change) => {
    changes += 1;
    return state.updateUser(...change);
  };

  /** For changes that answer with the whole account. */
  async function updateAccount(method: string, path: string, body?: unknown) {
    const { owner, answer } = await request(method, path, body);
    return storeChange(owner, () => checkedUser(answer));
  }

  // The fields are laid over the user as stored at the time of the update, not as it was when the
  // request started, so other fields changed in between are kept.
  const merge = (owner: AbortSignal, fields: Partial<AccountUser>, isQuiet?: boolean) =>
    storeChange(owner, (user) => ({ ...(user as AccountUser), ...fields }), isQuiet);

  return {
    async me() {
      // Must be read before the request. If it is 3 here and a `setProfile` stores its answer
      // meanwhile, `changes` is 4 when the callback below runs, and the stored user wins over the
      // older answer.
      const changesBefore = changes;
      const { owner, answer } = await request('GET', '/v1/me');
      // The answer may be older than a change that was saved while it was on its way.
      return state.updateUser(owner, (stored) =>
        stored && changes !== changesBefore ? stored : checkedUser(answer),
      );
    },
    // Without a token this returns quietly, where the operations built on `signedIn` throw
    // `signInRequired`.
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
      // The body is raw bytes with its own content type and time limit, so this goes to `fetchT`
      // directly and has to set the token header itself.
      const response = await fetchT(`${baseUrl}/v1/me/avatar`, {
        method: 'PUT',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': type },
        body: bytes as BodyInit,
        signal: owner,
        timeoutMs: AVATAR_MS,
      });
      const avatar = await readAvatarId(response);
      await merge(owner, { avatar });
      return avatar;
    },
    async removeAvatar() {
      const { owner } = await request('DELETE', '/v1/me/avatar');
      // The key has to be present with the value undefined: an empty object would leave the old
      // avatar in place when merged.
      await merge(owner, { avatar: undefined });
    },
    setTwoStep: (password) => updateAccount('PUT', '/v1/me/two-step', { password }),
    clearTwoStep: (password) => updateAccount('DELETE', '/v1/me/two-step', { password }),
    async deleteAccount(password = '') {
      const { owner, token } = await signedIn();
      // Not cancelled with the session: other requests may learn of the deletion first and sign
      // out, and the caller still needs the answer to erase the history.
      await send('DELETE', '/v1/me', { body: { password }, token });
      // A refused deletion, such as one with a wrong password, throws before this line and leaves
      // the user signed in. If the owner has already aborted, the current session is no longer the
      // one deleted, and dropping it could sign out somebody else.
      if (!owner.aborted) await state.drop();
    },
    async requestLink(contact, channel) {
      const body = { ...contactOf(contact), channel, locale: getLocale() };
      return ((await request('POST', '/v1/me/identity/otp', body)).answer ?? {}) as LinkCode;
    },
    async verifyLink(contact, code) {
      const body = { ...contactOf(contact), code };
      const { owner, answer } = await request('POST', '/v1/me/identity/verify', body);
      // The answer is merged rather than stored as the whole account, so fields it doesn't
      // contain, such as the name, survive.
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
      // An empty password is turned into undefined, the same as when none was given.
      const body = { label, days, password: password || undefined };
      const { answer } = await request('POST', '/v1/me/tokens', body);
      return { token: neededIn<string>(answer, 'token') };
    },
    async revokeBotToken(id) {
      await request('DELETE', path`/v1/me/tokens/${id}`);
    },
  } satisfies Partial<AuthClient>;
}
