/**
 * Sends the sign-in client's requests. Responses are small and the user is waiting, so each times
 * out after 15 seconds.
 */
import { readRefusal } from '#/net/http/refusal';
import { fetchT } from '#/net/http/timedFetch';

export interface AuthRequest {
  /** Sent as JSON. */
  body?: unknown;
  token?: string;
  signal?: AbortSignal;
}

const ANSWER_MS = 15_000;

export const createAuthRequests =
  (baseUrl: string) =>
  async (method: string, path: string, { body, token, signal }: AuthRequest): Promise<unknown> => {
    const response = await fetchT(baseUrl + path, {
      method,
      headers: {
        ...(body !== undefined && { 'Content-Type': 'application/json' }),
        ...(token !== undefined && { Authorization: `Bearer ${token}` }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal,
      timeoutMs: ANSWER_MS,
    });
    if (response.status === 204) return undefined;
    if (!response.ok) throw await readRefusal(response);
    return response.json();
  };

export type SendAuth = ReturnType<typeof createAuthRequests>;

/** The request field for a typed contact: an e-mail address if it has an at sign, else a number. */
export const contactOf = (text: string) => (text.includes('@') ? { email: text } : { phone: text });
