/**
 * Prevents encryption downgrades. Once this device has seen a conversation encrypted, it stays
 * encrypted whatever the server reports, and later plain messages are shown as locked.
 */
import type { Conversation, KeptMessage, ServerMessage } from '#/model/records';
import type { E2eePinCache, LocalStore, PinnedConversation } from './types';

const pinKey = (chatId: string) => `e2ee-pin:${chatId}`;

export async function readPin(
  store: Pick<LocalStore, 'getMeta'>,
  chatId: string,
): Promise<number | undefined> {
  const text = await store.getMeta(pinKey(chatId));
  if (!text || !/^\d+$/.test(text)) return undefined;
  return Number.isSafeInteger(Number(text)) ? Number(text) : undefined;
}

/**
 * Resolves to whether the pin was saved. Until then it applies in memory, and the next check
 * retries.
 */
const writePin = (store: LocalStore, chatId: string, pin: number): Promise<boolean> =>
  store.setMeta(pinKey(chatId), String(pin)).then(
    () => true,
    () => false,
  );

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
    ...received
  } = message;
  const { id, conversationId, seq, senderId, createdAt, kind } = received;
  const isPlain = !received.enc && !received.deleted && kind !== 'system' && kind !== 'op';
  if (seq <= pin || !isPlain) return received;
  const place = { id, conversationId, seq, senderId, createdAt };
  return { ...place, kind: 'text', body: '', enc: true, sealedErr: 'unsealed' };
}

/** The server's messages as this device shows and stores them. */
export function fromServer(
  chat: PinnedConversation | null | undefined,
  messages: ServerMessage[],
): KeptMessage[] {
  const pin = chat?.e2eeSince;
  return pin === undefined ? messages : messages.map((message) => pinnedMessage(message, pin));
}

const withPin = (chat: Conversation, pin: number): PinnedConversation => ({
  ...chat,
  e2ee: true,
  e2eeSince: pin,
  ...(chat.last && { last: pinnedMessage(chat.last, pin) }),
});

interface Known {
  pins: Map<string, number>;
  /** Pins not yet compared with the store, which may hold an older one. */
  unconfirmed: Set<string>;
  unpinned: Set<string>;
  results: WeakMap<Conversation[], PinnedConversation[]>;
}

const nothingKnown = (): Known => ({
  pins: new Map(),
  unconfirmed: new Set(),
  unpinned: new Set(),
  results: new WeakMap(),
});

export function createPins(): E2eePinCache {
  let current = nothingKnown();

  async function apply(store: LocalStore | null, chats: Conversation[]) {
    const { pins, unconfirmed, unpinned, results } = current;
    const before = results.get(chats);
    if (before) return before;
    let hasFailed = store === null;

    const learn = async ({ id, e2ee, lastSeq }: Conversation) => {
      if (pins.has(id) ? !unconfirmed.has(id) : !e2ee && unpinned.has(id)) return;
      let stored: number | undefined;
      let isRead = false;
      try {
        if (store) {
          stored = await readPin(store, id);
          isRead = true;
        }
      } catch {
        hasFailed = true;
      }
      const pin = stored ?? pins.get(id) ?? (e2ee ? lastSeq : undefined);
      if (pin === undefined) {
        if (isRead) unpinned.add(id);
        return;
      }
      pins.set(id, pin);
      const isStored = stored !== undefined || (!hasFailed && (await writePin(store!, id, pin)));
      if (isStored) unconfirmed.delete(id);
      else unconfirmed.add(id);
    };
    await Promise.all(chats.map(learn));

    const result = chats.some(({ id }) => pins.has(id))
      ? chats.map((chat) => (pins.has(chat.id) ? withPin(chat, pins.get(chat.id)!) : chat))
      : chats;
    if (!hasFailed) results.set(chats, result);
    return result;
  }

  return {
    apply,
    clear() {
      current = nothingKnown();
    },
  };
}
