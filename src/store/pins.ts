/**
 * Prevents encryption downgrades. Once this device has seen a conversation encrypted, it stays
 * encrypted whatever the server reports, and later plain messages are shown as locked.
 */
import type { ChatId } from '#/base/ids';
import type { Conversation, KeptMessage, ServerMessage } from '#/model/records';
import type { E2eePinCache, LocalStore, PinnedConversation } from './types';

const pinKey = (chatId: ChatId) => `e2ee-pin:${chatId}`;

export async function readPin(
  store: Pick<LocalStore, 'getMeta'>,
  chatId: ChatId,
): Promise<number | undefined> {
  const text = await store.getMeta(pinKey(chatId));
  if (!text || !/^\d+$/.test(text)) return undefined;
  return Number.isSafeInteger(Number(text)) ? Number(text) : undefined;
}

/**
 * Resolves to whether the pin was saved. Until then it applies in memory, and the next check
 * retries.
 */
const writePin = (store: LocalStore, chatId: ChatId, pin: number): Promise<boolean> =>
  store.setMeta(pinKey(chatId), String(pin)).then(
    () => true,
    () => false,
  );

/** Reactions to encrypted messages are sealed too, so the server can only have made these up. */
function withoutReactions({ reactions: _, ...message }: KeptMessage): KeptMessage {
  return message;
}

export function pinnedMessage(message: KeptMessage, pin: number): KeptMessage {
  const {
    secure,
    control,
    reaction,
    sealed,
    sealedErr,
    unopened,
    onlyHere,
    goneHere,
    awaitsOpening,
    ...received
  } = message;
  const { id, conversationId, seq, senderId, createdAt, kind } = received;
  if (received.enc) return withoutReactions(received);
  const isPlain = !received.deleted && kind !== 'system' && kind !== 'op';
  if (seq <= pin || !isPlain) return received;
  const place = { id, conversationId, seq, senderId, createdAt };
  return { ...place, kind: 'text', body: '', enc: true, sealedErr: 'unsealed' };
}

/** Infinity if none of the messages is sealed. */
const firstSealed = (messages: readonly ServerMessage[]): number =>
  messages.reduce(
    (first, { enc, seq }) => (enc && seq < first ? seq : first),
    Number.POSITIVE_INFINITY,
  );

/** The server's messages as this device shows and stores them. */
export function fromServer(
  chat: PinnedConversation | null | undefined,
  messages: ServerMessage[],
): KeptMessage[] {
  if (chat?.e2eeSince === undefined) return messages;
  const pin = Math.min(chat.e2eeSince, firstSealed(messages));
  return messages.map((message) => pinnedMessage(message, pin));
}

const withPin = (chat: Conversation, pin: number): PinnedConversation => ({
  ...chat,
  e2ee: true,
  e2eeSince: pin,
  ...(chat.last && { last: pinnedMessage(chat.last, pin) }),
});

interface Known {
  pins: Map<ChatId, number>;
  /** Pins that the store may lack, or hold with another value. */
  unconfirmed: Set<ChatId>;
  unpinned: Set<ChatId>;
  /** Chats whose pin could not be read. */
  unread: Set<ChatId>;
  results: WeakMap<Conversation[], PinnedConversation[]>;
}

const nothingKnown = (): Known => ({
  pins: new Map(),
  unconfirmed: new Set(),
  unpinned: new Set(),
  unread: new Set(),
  results: new WeakMap(),
});

/**
 * The server could report a last sequence number that is far too high, and then show its own plain
 * messages as if they had been sealed. So no pin stays above a sealed message. Returns true if the
 * pin was lowered.
 */
function lowerPin({ pins, unconfirmed }: Known, chatId: ChatId, sealedSeq: number): boolean {
  if (!(sealedSeq < (pins.get(chatId) ?? 0))) return false;
  pins.set(chatId, sealedSeq);
  unconfirmed.add(chatId);
  return true;
}

/** One application of the pins to a list. */
interface Application {
  known: Known;
  store: LocalStore | null;
  /** The store can't be read, so nothing is written and the result isn't cached. */
  hasFailed: boolean;
}

async function readOrFail(application: Application, chatId: ChatId) {
  const { known, store } = application;
  try {
    const stored = store ? await readPin(store, chatId) : undefined;
    known.unread.delete(chatId);
    return stored;
  } catch {
    application.hasFailed = true;
    known.unread.add(chatId);
    return undefined;
  }
}

async function learnPin(application: Application, { id, e2ee, lastSeq, last }: Conversation) {
  const { known, store } = application;
  const { pins, unconfirmed, unpinned, unread } = known;
  const sealedSeq = firstSealed(last ? [last] : []);
  lowerPin(known, id, sealedSeq);
  if (pins.has(id) ? !unconfirmed.has(id) : !e2ee && unpinned.has(id)) return;
  const stored = await readOrFail(application, id);
  const found = stored ?? pins.get(id) ?? (e2ee ? lastSeq : undefined);
  if (found === undefined) {
    if (store && !unread.has(id)) unpinned.add(id);
    return;
  }
  const pin = Math.min(found, pins.get(id) ?? found, sealedSeq);
  pins.set(id, pin);
  const mayWrite = store !== null && !application.hasFailed;
  const isStored = stored === pin || (mayWrite && (await writePin(store, id, pin)));
  if (isStored) unconfirmed.delete(id);
  else unconfirmed.add(id);
}

export function createPins(): E2eePinCache {
  const known = nothingKnown();

  async function apply(store: LocalStore | null, chats: Conversation[]) {
    const { pins, results } = known;
    const before = results.get(chats);
    if (before) return before;
    const application: Application = { known, store, hasFailed: store === null };
    await Promise.all(chats.map((chat) => learnPin(application, chat)));
    const result = chats.some(({ id }) => pins.has(id))
      ? chats.map((chat) => (pins.has(chat.id) ? withPin(chat, pins.get(chat.id)!) : chat))
      : chats;
    if (!application.hasFailed) known.results.set(chats, result);
    return result;
  }

  async function noteSealed(store: LocalStore | null, chatId: ChatId, seq: number) {
    if (!lowerPin(known, chatId, seq)) return;
    known.results = new WeakMap();
    // If this fails, the next `apply` writes it.
    if (store && (await writePin(store, chatId, seq))) known.unconfirmed.delete(chatId);
  }

  return {
    apply,
    async receive(store, chat, messages) {
      await noteSealed(store, chat.id, firstSealed(messages));
      return fromServer({ ...chat, e2eeSince: known.pins.get(chat.id) }, messages);
    },
    mayBeEncrypted: ({ id, e2ee }) => !e2ee && (known.unread.has(id) || known.pins.has(id)),
  };
}
