/** The push client: whether the server sends push notifications, and to which token of this phone. */
import { ApiError } from '#/base/errors';
import { getLocale } from '#/i18n/locale';
import type { CallsConnection } from '#/net/api/callsApi';
import { createAccountRequests } from '#/net/http/accountRequests';
import type { PushApi, PushConfig, PushSession } from '#/net/types';

const ANSWER_MS = 15_000;

export function createPushApi(connection: CallsConnection): PushApi {
  const requests = createAccountRequests({ ...connection, answerMs: ANSWER_MS, waitsOn: null });

  function operations(account?: AbortSignal, signal?: AbortSignal): PushSession {
    const { json } = requests.bind(account);
    return {
      async config() {
        try {
          return await json<PushConfig>('GET', '/v1/push/config', { signal });
        } catch (error) {
          // Null makes the registration end as 'off'. Thrown on, the 404 would count as a failed
          // attempt.
          if (error instanceof ApiError && error.status === 404) return null;
          throw error;
        }
      },
      register: (kind, token, { ring, sender, content }) => {
        // Undefined fields are left out of the JSON, so `{ ring: false, sender: true }` sends
        // `sender` and no `ring`.
        const flags = {
          ring: ring || undefined,
          sender: sender || undefined,
          content: content || undefined,
        };
        const body = { kind, token, locale: getLocale(), ...flags };
        return json('PUT', '/v1/push/register', { body, signal });
      },
      unregister: (kind, token) =>
        json('DELETE', '/v1/push/register', { body: { kind, token }, signal }),
    };
  }

  // `session` binds to the account at the time of the call, so take it before a sign-out begins.
  // Without a `signal`, its requests aren't cancelled when a lifetime stops, which lets
  // `disablePush` still unregister.
  return { ...operations(), session: (signal) => operations(requests.accountOf(), signal) };
}
