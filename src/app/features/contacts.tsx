/** The contacts tab. */

import { useMemo } from 'react';
import { contactChats } from '#/app/account/listedChats';
import { useAccount, useLiveChats, useSyncState } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { mergeInputs } from '#/app/inputs';
import { useEachFeature } from '#/app/panes/eachFeature';
import { accountPeople } from '#/app/people/accountPeople';
import { useStorePart } from '#/base/store';
import { ContactsScreen } from '#/people/contacts/ContactsScreen';
import { useContactDiscovery } from '#/people/discovery/contactDiscovery';
import { hasAddressBook } from '#/people/discovery/phoneContacts';
import type { ContactsScreenProps } from '#/people/types';
import { useStoreInPane } from '#/ui/frame/useStoreInPane';

/**
 * Fills the contacts tab: it narrows the account's chat rows to contact chats, combines them with
 * people lookup and contact matching, and merges in what the other features add before the screen
 * renders. Lookup and direct chats are passed on only while the chats are live, and matching also
 * needs an address book. Its hook still runs in every case, because React hooks can't be called
 * conditionally.
 */
function ContactsPane() {
  const { chats, navigation } = useAccount();
  const { live, resume } = useLiveChats();
  const { lookupKnown: lookup, createDirect, discovery } = accountPeople.use();
  const rows = useStoreInPane(chats);
  // Keeps one object for as long as both functions stay the same, so a render for another reason
  // doesn't hand the screen a new value.
  const people = useMemo(() => ({ lookup, createDirect }), [lookup, createDirect]);
  const matching = useContactDiscovery(discovery);
  const own: ContactsScreenProps = {
    chats: useMemo(() => contactChats(rows), [rows]),
    onOpen: navigation.open,
    live: live ? people : undefined,
    discovery: live && hasAddressBook ? matching : undefined,
    sync: useSyncState(),
    onRetry: resume,
    focusFind: useStorePart(navigation.state, ({ focusFind }) => focusFind),
  };
  // This picks the contacts hook of a feature, and the results are merged with the pane's own
  // inputs below.
  const added = useEachFeature((feature) => feature.useContactsInputs);
  return <ContactsScreen {...mergeInputs(own, added)} />;
}

export const contacts: Feature = {
  tab: {
    id: 'contacts',
    Pane: ContactsPane,
    emptyPane: { icon: 'people', title: 'mob.split.contactsTitle', body: 'mob.split.contactsBody' },
  },
};
