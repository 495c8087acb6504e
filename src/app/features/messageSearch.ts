/** Searching all messages from the chat list, on the server and on this device. */
import { accountState } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { goneHere } from '#/engine/device/goneHere';
import type { FindMessages } from '#/inbox/types';
import { findMessages, type SearchSources } from '#/model/messages/findMessages';
import { chatApi } from '#/net/clients';
import { readPin } from '#/store/pins';

const search = accountState(({ local }): FindMessages | undefined => {
  if (!local) return undefined;
  const sources: SearchSources = {
    server: chatApi.search,
    local,
    goneHere: (chatId) => goneHere(local, chatId),
    clearedThrough: (chatId) => readClearedThrough(local, chatId),
    readPin: (chatId) => readPin(local, chatId),
  };
  return (query, signal) => findMessages(query, sources, undefined, signal);
});

export const messageSearch: Feature = {
  useInboxInputs(tab) {
    const findMore = search.use();
    return tab === 'chats' ? { findMore } : undefined;
  },
};
