/**
 * Gets or creates a chat's key. The chat is added to a list in the store before its key is created,
 * so that a wipe can find every key.
 */
import type { ChatId } from '#/base/ids';
import { parseList } from '#/base/json';
import { createSerial } from '#/base/serial';
import { fromHex, toHex } from '#/crypto/bytes';
import { randomBytes } from '#/crypto/primitives';
import type { ChatKeyring, DatabaseStore } from './types';

const KEYED = 'erase:keyed';

const inListTurn = createSerial();

export function createChatKeys(
  store: Pick<DatabaseStore, 'getMeta' | 'setMeta'>,
  keyring: ChatKeyring,
) {
  const keyedChats = async () => parseList(await store.getMeta(KEYED)) as string[];

  const addToList = (chatId: ChatId) =>
    inListTurn(async () => {
      const listed = await keyedChats();
      if (listed.includes(chatId)) return;
      await store.setMeta(KEYED, JSON.stringify([...listed, chatId]));
    });

  async function readKey(chatId: ChatId): Promise<Uint8Array | null> {
    const stored = await keyring.get(chatId);
    return stored ? fromHex(stored) : null;
  }

  return {
    keyedChats,
    readKey,
    async writeKey(chatId: ChatId): Promise<Uint8Array> {
      const present = await readKey(chatId);
      if (present) return present;
      await addToList(chatId);
      const key = randomBytes(32);
      await keyring.set(chatId, toHex(key));
      if ((await keyring.get(chatId)) !== toHex(key)) {
        throw new Error('the conversation key was not stored');
      }
      return key;
    },
  };
}
