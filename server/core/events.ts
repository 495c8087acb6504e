/**
 * The event streams. Events carry no content and are never replayed: a reconnecting client gets
 * `ready` and fetches the current state.
 */
import type { Account, Chat, EventStream, Session, State, StreamEvent } from '../types';

const pingEveryMs = 20_000;

const blockOf = (event: StreamEvent) =>
  `event: ${event.name}\n${event.data ? `data: ${JSON.stringify(event.data)}\n` : ''}\n`;

export function notify(state: State, userIds: Iterable<string>, event: StreamEvent): void {
  const receivers = new Set(userIds);
  for (const stream of state.streams) if (receivers.has(stream.userId)) stream.send(event);
  state.onEvent?.(receivers, event);
}

/**
 * Notifies the members that the chat has changed. `rev` is raised only for changes to the history
 * or header, because an open chat reloads when it rises.
 */
export function changed(
  state: State,
  chat: Chat,
  { history = true, also = [], except }: Changed = {},
): void {
  if (history) chat.rev += 1;
  const told = [...chat.members.keys(), ...also].filter((id) => !except?.has(id));
  notify(state, told, { name: 'conv', data: { c: chat.id } });
  if (history) for (const follow of chat.followers.values()) follow();
}

interface Changed {
  /** False for changes such as a read mark or a storage setting. */
  history?: boolean;
  /** Users to notify although they have just left. */
  also?: string[];
  except?: Set<string>;
}

/** A changed name, picture or privacy setting affects every chat that the account is in. */
export function notifyProfileChange(state: State, account: Account): void {
  const told = new Set([account.id]);
  for (const chat of state.chats.values()) {
    if (chat.members.has(account.id)) for (const id of chat.members.keys()) told.add(id);
  }
  notify(state, told, { name: 'sync' });
}

export function isOnline(state: State, account: Account): boolean {
  if (account.script?.auto) return true;
  for (const stream of state.streams) if (stream.userId === account.id) return true;
  return false;
}

/** Presence is mutual: a user who hides theirs can't see anybody else's. */
export const sharesPresence = (one: Account, other: Account) =>
  one.privacy.presence !== 'nobody' && other.privacy.presence !== 'nobody';

function notifyPresence(state: State, account: Account, on: boolean): void {
  const others = new Set<string>();
  for (const chat of state.chats.values()) {
    if (chat.kind !== 'direct' || !chat.members.has(account.id)) continue;
    for (const id of chat.members.keys()) {
      const other = state.accounts.get(id);
      if (other && id !== account.id && sharesPresence(account, other)) others.add(id);
    }
  }
  const data = { u: account.id, on, t: state.clock.now() };
  notify(state, others, { name: 'presence', data });
}

export function openStream(state: State, session: Session, signal?: AbortSignal): Response {
  const encoder = new TextEncoder();
  let end: (how: (controller: ReadableStreamDefaultController<Uint8Array>) => void) => void;

  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      const write = (text: string) => controller.enqueue(encoder.encode(text));
      const stream: EventStream = {
        userId: session.userId,
        sessionId: session.id,
        muted: false,
        send: (event) => {
          if (!stream.muted) write(blockOf(event));
        },
        bye: () =>
          end((open) => {
            write(blockOf({ name: 'bye' }));
            open.close();
          }),
        drop: () => end((open) => open.error(new TypeError('connection lost'))),
      };
      const ping = setInterval(() => {
        if (!stream.muted) write(': ping\n\n');
      }, pingEveryMs);
      (ping as { unref?: () => void }).unref?.();
      const onAbort = () => end((open) => open.error(signal?.reason));

      end = (how) => {
        if (!state.streams.has(stream)) return;
        clearInterval(ping);
        signal?.removeEventListener('abort', onAbort);
        leave(state, stream);
        how(controller);
      };
      signal?.addEventListener('abort', onAbort);
      write(blockOf({ name: 'ready', data: { callHistory: true } }));
      enter(state, stream);
      if (signal?.aborted) onAbort();
    },
    cancel() {
      end(() => {});
    },
  });
  return new Response(body, {
    headers: { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache, no-transform' },
  });
}

function enter(state: State, stream: EventStream): void {
  const account = state.accounts.get(stream.userId);
  const wasOnline = account && isOnline(state, account);
  state.streams.add(stream);
  if (account && !wasOnline) notifyPresence(state, account, true);
}

function leave(state: State, stream: EventStream): void {
  state.streams.delete(stream);
  const account = state.accounts.get(stream.userId);
  if (!account || isOnline(state, account)) return;
  account.lastSeen = state.clock.now();
  notifyPresence(state, account, false);
}
