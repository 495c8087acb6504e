/** What an account knows about people, for every screen that finds, picks or saves somebody. */
import { useMemo } from 'react';
import { whenListed } from '#/app/account/reveal';
import { accountState, useAccount } from '#/app/account/useAccount';
import type { ChatId, UserId } from '#/base/ids';
import { useStorePart } from '#/base/store';
import { ensureDirect } from '#/model/chats/directChats';
import type { Person } from '#/model/people/person';
import { chatApi } from '#/net/clients';
import { createContactDiscovery } from '#/people/discovery/contactDiscovery';
import { createKnownContacts } from '#/people/discovery/knownContacts';
import { peopleOf, withMatched } from '#/people/picker/pickablePeople';
import { OwnAccountError } from '#/people/search/personSearch';
import { addressBook } from '#/platform/addressBook';

export const accountPeople = accountState((account) => {
  const { userId, local, chats, engine, events, signal, onEnd } = account;
  const { lookup, createDirect } = engine.snapshot();
  const { rememberKnown, knownFor } = createKnownContacts(local);
  const pendingChats = new Map<UserId, Promise<ChatId>>();
  const discovery = createContactDiscovery({
    store: local,
    book: addressBook,
    api: chatApi,
    signal,
  });
  void discovery.load();
  onEnd(events.wiped.subscribe(discovery.load));
  return {
    discovery,
    knownFor,
    /** Looks a person up, and remembers the number or address for `knownFor`. */
    async lookupKnown(value: string) {
      const user = await lookup(value);
      if (user.id === userId) throw new OwnAccountError();
      void rememberKnown(user.id, value);
      return user;
    },
    /** Asks the server for the direct chat, and resolves to its id once it is listed. */
    createDirect: async (userId: UserId) => whenListed(chats, await createDirect(userId)),
    /** The same, without a request when the chat is listed already or is being created. */
    directChatWith: async (userId: UserId) =>
      whenListed(chats, await ensureDirect(userId, chats.get(), createDirect, pendingChats)),
  };
});

/**
 * The people of the direct chats, followed by the matched phone contacts. A closed sheet passes
 * false, so that it doesn't render again for every change of the chat list.
 */
export function usePickablePeople(isNeeded = true): readonly Person[] {
  const rows = useStorePart(useAccount().chats, (all) => (isNeeded ? all : undefined));
  const matched = useStorePart(accountPeople.use().discovery.state, (now) => now.matched);
  return useMemo(() => (rows ? withMatched(peopleOf(rows), matched?.users) : []), [rows, matched]);
}
