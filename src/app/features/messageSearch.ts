/** Searching all messages from the chat list, on the server and on this device. */
import { accountState } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { goneHere } from '#/engine/device/goneHere';
import type { FindMessages } from '#/inbox/types';
import { findMessages, type SearchSources, type ServerHit } from '#/model/messages/findMessages';
import { chatApi } from '#/net/clients';
import { readPin } from '#/store/pins';

/**
 * Builds the search behind the chat list, once per account and only if there is a local store.
 * Each query yields a function that combines the device's sources with a server request and takes
 * an abort signal. The inbox gets it as findMore in the chats tab alone.
 */
const search = accountState(({ local }): FindMessages | undefined => {
  if (!local) return undefined;
  const onDevice: SearchSources = {
    local,
    goneHere: (chatId) => goneHere(local, chatId),
    clearedThrough: (chatId) => readClearedThrough(local, chatId),
    readPin: (chatId) => readPin(local, chatId),
  };
  return (query) => {
    // Belongs to the query, not to a single call. If a later request fails, the hits of the last
    // successful one are returned again, and if the first fails, the list is empty.
    let answer: readonly ServerHit[] = [];
    async function server(text: string, signal?: AbortSignal) {
      answer = await chatApi.search(text, signal).catch(() => answer);
      return answer;
    }
    return (signal) => findMessages(query, { ...onDevice, server }, undefined, signal);
  };
});

export const messageSearch: Feature = {
  useInboxInputs(tab) {
    const findMore = search.use();
    return tab === 'chats' ? { findMore } : undefined;
  },
};
