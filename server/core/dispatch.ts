/** Handles one request: finds the route, authenticates, parses the body and builds the response. */
import { createHash } from 'node:crypto';
import { accountRoutes } from '../account/account';
import { authRoutes } from '../account/auth';
import { avatarRoutes } from '../account/avatars';
import { botTokenRoutes } from '../account/botTokens';
import { exportRoutes } from '../account/dataExport';
import { keyRoutes } from '../account/keys';
import { peopleRoutes } from '../account/people';
import { signedIn } from '../account/sessions';
import { callRoutes } from '../calls/calls';
import { conversationRoutes } from '../chats/conversations';
import { inviteRoutes } from '../chats/invites';
import { memberRoutes } from '../chats/members';
import { ownChoiceRoutes } from '../chats/ownChoices';
import { settingsRoutes } from '../chats/settings';
import { shareRoutes } from '../history/shares';
import { transferRoutes } from '../history/transfers';
import { botRoutes } from '../integrations/bots';
import { incomingHookRoutes } from '../integrations/incoming';
import { outgoingHookRoutes } from '../integrations/outgoing';
import { deviceHistoryRoutes } from '../messages/deviceHistory';
import { mediaRoutes } from '../messages/media';
import { messageRoutes } from '../messages/messages';
import { pollRoutes } from '../messages/polls';
import { scheduledRoutes } from '../messages/scheduled';
import { searchRoutes } from '../messages/search';
import { spaceRoutes } from '../spaces/spaces';
import type { State } from '../types';
import { openStream } from './events';
import { type Body, record } from './input';
import { Refusal, refuse } from './refusal';
import { type Answer, createRouter, type Incoming, route } from './routes';
import { serviceRoutes } from './servicePages';

/**
 * The table is built once, when the module loads. The stream route is added here and takes the
 * request's signal, so that an abort ends the stream.
 */
const findRoute = createRouter([
  ...serviceRoutes,
  ...authRoutes,
  ...accountRoutes,
  ...avatarRoutes,
  ...botTokenRoutes,
  ...exportRoutes,
  ...callRoutes,
  ...conversationRoutes,
  ...memberRoutes,
  ...ownChoiceRoutes,
  ...settingsRoutes,
  ...messageRoutes,
  ...deviceHistoryRoutes,
  ...transferRoutes,
  ...shareRoutes,
  ...keyRoutes,
  ...mediaRoutes,
  ...pollRoutes,
  ...scheduledRoutes,
  ...searchRoutes,
  ...peopleRoutes,
  ...inviteRoutes,
  ...incomingHookRoutes,
  ...outgoingHookRoutes,
  ...botRoutes,
  ...spaceRoutes,
  route('GET /v1/events', ({ state, session, signal }) => openStream(state, session, signal)),
]);

/**
 * Turns whatever is thrown while answering into a response, so callers needn't catch anything. A
 * `Refusal` carries its own status; any other error is logged and becomes a 500. The whole path is
 * synchronous, so `bytes` must hold the complete body beforehand, and an error thrown later,
 * inside a stream, doesn't pass through here.
 */
export function dispatch(state: State, incoming: Incoming): Response {
  try {
    return withHead(incoming, answer(state, incoming));
  } catch (error) {
    if (error instanceof Refusal) return error.toResponse();
    console.error(`${incoming.method} ${incoming.url.pathname} failed:`, error);
    return new Refusal('internal', { status: 500, message: String(error) }).toResponse();
  }
}

function answer(state: State, incoming: Incoming): Response {
  const { method, url, headers, bytes, signal } = incoming;
  const { route: found, ids } = findRoute(method, url.pathname);
  // Signing in comes before parsing, so a request without a valid session is refused whatever its
  // body holds. For an open route `who` is undefined, and spreading it adds nothing.
  const who = found.open ? undefined : signedIn(state, headers);
  const call = { state, ids, query: url.searchParams, headers, bytes, signal, ...who };
  // A raw route reads `bytes` itself, so content that isn't JSON must not reach the parser.
  const body = found.raw ? {} : jsonBody(bytes);
  // The handler of a route that needs no sign-in has no `me` in its type.
  const result = found.run({ ...call, body } as Parameters<typeof found.run>[0]);
  // A tagged route must return plain data: `tagged` serialises the result directly, and
  // `undefined` has no JSON text to hash.
  return found.tagged ? tagged(result, headers) : toResponse(result);
}

function jsonBody(bytes: Uint8Array): Body {
  // An empty body counts as an empty object, so requests without arguments need no body.
  if (bytes.length === 0) return {};
  let value: unknown;
  try {
    // `fatal` makes invalid UTF-8 throw, so it is refused like broken JSON. Otherwise the bad
    // bytes would silently become replacement characters.
    value = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {
    refuse('invalid_request', { message: 'the body is not JSON' });
  }
  // Text such as `3` is valid JSON too, so the shape still has to be checked.
  return record(value, 'the body');
}

/**
 * A ready `Response`, such as an event stream, passes unchanged. Only `undefined` gives 204;
 * `null` is sent as JSON with status 200.
 */
function toResponse(result: Answer): Response {
  if (result instanceof Response) return result;
  return result === undefined ? new Response(null, { status: 204 }) : Response.json(result);
}

/** The ETag is a hash of the body, because each device can get a different response. */
function tagged(result: Answer, headers: Headers): Response {
  const json = JSON.stringify(result);
  const tag = `"${createHash('sha1').update(json).digest('base64url')}"`;
  // The header must equal the tag exactly, quotes included; any other value gets the full answer.
  if (headers.get('If-None-Match') === tag) {
    return new Response(null, { status: 304, headers: { ETag: tag } });
  }
  return new Response(json, { headers: { 'Content-Type': 'application/json', ETag: tag } });
}

function withHead(incoming: Incoming, response: Response): Response {
  if (incoming.method !== 'HEAD') return response;
  // Nobody will read this body, so it is cancelled. For an event stream, this stops the ping and
  // takes the stream out of `state.streams`.
  void response.body?.cancel();
  return new Response(null, { status: response.status, headers: response.headers });
}
