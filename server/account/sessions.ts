/**
 * Sessions and their tokens. A session belongs to the first device that uses its token. Ending it
 * also removes the device, unless another session uses it.
 */

import { accountView } from '../chats/views';
import { secret, serverId } from '../core/ids';
import { newId } from '../core/input';
import { refuse } from '../core/refusal';
import { deviceKey, releaseCopies } from '../messages/copies';
import type { AccessToken, Account, Device, Session, State } from '../types';

/**
 * The session starts without a device. The first request that signedIn accepts and that names a
 * device sets it.
 */
export function signIn(state: State, account: Account, label: string) {
  const now = state.clock.now();
  const session: Session = {
    id: serverId('s'),
    userId: account.id,
    label,
    createdAt: now,
    lastActive: now,
    refreshToken: secret(),
  };
  state.sessions.set(session.id, session);
  return giveTokens(state, account, session);
}

function giveTokens(state: State, account: Account, session: Session) {
  const accessToken = secret();
  const expiresIn = state.limits.accessTokenSeconds;
  const expiresAt = state.clock.now() + expiresIn * 1000;
  const { refreshToken } = session;
  // The access token remembers which refresh token it was issued with. signedIn needs this to tell
  // the newest pair from an older one.
  const token = { sessionId: session.id, refreshToken, expiresAt, used: false };
  state.accessTokens.set(accessToken, token);
  return { accessToken, refreshToken, expiresIn, user: accountView(account) };
}

/**
 * The old token stays valid until the new pair has been used, because the response may have been
 * lost.
 */
export function refresh(state: State, refreshToken: string) {
  // Matches the current and the previous token, so a client that never got its answer can ask
  // again.
  const session = [...state.sessions.values()].find(
    (one) => one.refreshToken === refreshToken || one.previousRefreshToken === refreshToken,
  );
  const account = session && state.accounts.get(session.userId);
  if (!session || !account) return refuse('unauthorized', { message: 'sign in again' });
  // The token just sent becomes the previous one, whichever of the two it was. Say R1 is exchanged
  // for R2 and the answer is lost: sending R1 again keeps R1 as previous and makes R3, and R2
  // stops working.
  session.previousRefreshToken = refreshToken;
  session.refreshToken = secret();
  session.lastActive = state.clock.now();
  return giveTokens(state, account, session);
}

function tokenOf(state: State, headers: Headers): AccessToken | undefined {
  const [, sent = ''] = headers.get('Authorization')?.match(/^Bearer (.+)$/) ?? [];
  const token = state.accessTokens.get(sent);
  // At the exact millisecond of expiresAt the token no longer counts.
  return token && token.expiresAt > state.clock.now() ? token : undefined;
}

/**
 * Only looks the user up. Unlike signedIn, it refuses nothing, and it neither marks the token as
 * used nor updates the session.
 */
export function userIdOf(state: State, headers: Headers): string | undefined {
  return state.sessions.get(tokenOf(state, headers)?.sessionId ?? '')?.userId;
}

export function signedIn(state: State, headers: Headers) {
  const token = tokenOf(state, headers);
  const session = state.sessions.get(token?.sessionId ?? '');
  const me = state.accounts.get(session?.userId ?? '');
  if (!token || !session || !me) return refuse('unauthorized', { message: 'sign in required' });
  token.used = true;
  // Use of the newest pair proves that its answer arrived, so the previous refresh token ends
  // here. An access token from an older pair still works until it expires, but doesn't end
  // anything.
  if (token.refreshToken === session.refreshToken) session.previousRefreshToken = undefined;
  session.lastActive = state.clock.now();
  return { me, session, device: deviceOf(me, session, headers.get('X-Device')) };
}

function deviceOf(me: Account, session: Session, named: string | null): Device | undefined {
  const id = named === null ? session.deviceId : newId(named);
  if (!id) return undefined;
  // The first device stays the session's default for requests without the header. A later request
  // that names another device doesn't change it, but does add the session to that device.
  session.deviceId ??= id;
  let device = me.devices.get(id);
  if (!device) {
    device = { id, sessions: new Set(), acked: new Map(), refetch: new Set() };
    me.devices.set(id, device);
  }
  device.sessions.add(session.id);
  return device;
}

export function endSession(state: State, session: Session): void {
  state.sessions.delete(session.id);
  // Deleting from a Map while looping over it is allowed. The tokens have to go with the session,
  // or the map would keep entries that lead nowhere.
  for (const [token, { sessionId }] of state.accessTokens) {
    if (sessionId === session.id) state.accessTokens.delete(token);
  }
  // Loops over a copy, so a stream that leaves the set during bye doesn't disturb the loop.
  for (const stream of [...state.streams]) if (stream.sessionId === session.id) stream.bye();

  const account = state.accounts.get(session.userId);
  if (!account) return;
  // Checks all devices and not just session.deviceId, because one session can be listed on
  // several.
  for (const device of account.devices.values()) {
    device.sessions.delete(session.id);
    if (device.sessions.size === 0) forgetDevice(state, account, device);
  }
}

/** Removes the device, and drops the messages that were waiting only for it. */
function forgetDevice(state: State, account: Account, device: Device): void {
  account.devices.delete(device.id);
  for (const chat of state.chats.values()) {
    if (!chat.members.has(account.id)) continue;
    for (const change of chat.changes) change.owedTo.delete(deviceKey(account.id, device.id));
    // A change still owed to another device stays. One owed to two devices survives the first
    // being forgotten and is dropped with the second.
    chat.changes = chat.changes.filter((change) => change.owedTo.size > 0);
    releaseCopies(state, chat, account);
  }
}
