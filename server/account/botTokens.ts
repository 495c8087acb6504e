/**
 * Tokens with which programs act as the user. Here such a token works directly as a lasting access
 * token. It has a session of its own, which the list of devices leaves out.
 */
import { iso } from '../chats/views';
import { collapseSpaces, text, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Session } from '../types';
import { checkFreshSignIn, checkPassword } from './accounts';
import { endSession, signIn } from './sessions';

/**
 * Creates, lists and revokes lasting tokens. Each one is an ordinary sign-in whose access token
 * gets a new expiry and is then attached to its session as `botToken`, the mark by which the other
 * handlers recognise it.
 */
const DAY_MS = 86_400_000;
const MAX_DAYS = 3650;

export const botTokenRoutes = [
  route('GET /v1/me/tokens', (call) => ({ tokens: tokenSessions(call).map(tokenView) })),
  route('POST /v1/me/tokens', create),
  route('DELETE /v1/me/tokens/:token', (call) => {
    // Searches only the caller's unexpired tokens, so a device session cannot be ended here.
    const session = tokenSessions(call).find(({ id }) => id === call.ids.token);
    endSession(call.state, session ?? refuse('not_found'));
    return undefined;
  }),
];

/**
 * Expired tokens drop out, so they are not listed and do not count towards the limit.
 */
const tokenSessions = ({ state, me }: Call) =>
  [...state.sessions.values()].filter(
    ({ userId, botToken }) =>
      userId === me.id && botToken && botToken.expiresAt > state.clock.now(),
  );

function tokenView({ id, label, createdAt, lastActive, botToken }: Session) {
  // Holds because tokenSessions lets through only sessions with a token.
  const { used, expiresAt } = botToken!;
  return {
    id,
    label,
    created: iso(createdAt),
    lastUsed: used ? iso(lastActive) : undefined,
    expires: Number.isFinite(expiresAt) ? iso(expiresAt) : undefined,
  };
}

function create(call: Call) {
  const { state, me, body } = call;
  const label = collapseSpaces(text(body, 'label', 60));
  const days = wholeNumber(body, 'days');
  if (!label || days > MAX_DAYS) refuse('invalid_request', { message: 'label or days' });
  checkFreshSignIn(me);
  // A missing password is refused here, since checkPassword would count it as a wrong try.
  if (me.password !== undefined && !body.password) refuse('two_step_required', { status: 403 });
  checkPassword(state, me, body.password);
  if (tokenSessions(call).length >= state.limits.botTokens) refuse('too_many_tokens');

  const { accessToken } = signIn(state, me, label);
  const access = state.accessTokens.get(accessToken)!;
  // 0 days means no expiry. 30 days add 2,592,000,000 ms.
  access.expiresAt = days ? state.clock.now() + days * DAY_MS : Number.POSITIVE_INFINITY;
  // Session and token map share one object, so tokenView sees later changes to it.
  state.sessions.get(access.sessionId)!.botToken = access;
  return { token: accessToken };
}
