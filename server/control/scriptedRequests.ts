/** Sends a simulated user's requests to the server's own routes, signing the user in as needed. */
import { signIn } from '../account/sessions';
import { dispatch } from '../core/dispatch';
import type { Body } from '../core/input';
import { Refusal } from '../core/refusal';
import type { Account, State } from '../types';

/** `address` is a method and a path, such as "GET /v1/me". Rejects with the server's refusal. */
export type Ask = (person: Account, address: string, body?: object) => Promise<Body>;

export function createScriptedRequests(state: State): Ask {
  const tokens = new Map<string, string>();

  function tokenOf(person: Account): string {
    const known = tokens.get(person.id);
    if (known && state.accessTokens.has(known)) return known;
    const { accessToken } = signIn(state, person, 'script');
    const token = state.accessTokens.get(accessToken);
    if (token) token.expiresAt = Number.POSITIVE_INFINITY;
    tokens.set(person.id, accessToken);
    return accessToken;
  }

  async function ask(person: Account, address: string, body: object = {}): Promise<Body> {
    const [method = '', path = ''] = address.split(' ');
    const response = dispatch(state, {
      method,
      url: new URL(path, 'http://localhost'),
      headers: new Headers({ Authorization: `Bearer ${tokenOf(person)}` }),
      bytes: new TextEncoder().encode(JSON.stringify(body)),
    });
    const answer = response.status === 204 ? {} : ((await response.json()) as Body);
    if (response.ok) return answer;
    const { code, message } = answer.error as { code: string; message: string };
    throw new Refusal(code, { status: response.status, message });
  }

  return ask;
}
