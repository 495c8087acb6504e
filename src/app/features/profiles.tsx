/** The profile sheet, opened from a conversation or from the contacts. */
import { useMemo } from 'react';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature, ProfileInputs } from '#/app/feature';
import { mergeInputs } from '#/app/inputs';
import { useEachFeature } from '#/app/panes/eachFeature';
import { accountPeople } from '#/app/people/accountPeople';
import { profileHandlers } from '#/app/people/profileHandlers';
import { useStore, useStorePart } from '#/base/store';
import { PEOPLE, registerPeople } from '#/model/people/people';
import type { ProfileTarget } from '#/model/people/person';
import { chatApi } from '#/net/clients';
import type { ContactsScreenProps } from '#/people/types';
import { lazySheet } from '#/ui/frame/lazySheet';

/**
 * Shows the last profile in the navigation state as a sheet, and gives the contacts screen the
 * action that opens one. Handlers from other features are merged and pass through profileHandlers
 * onto the sheet. Profile is a component apart from TopProfile, so its hooks run only while there
 * is a target.
 */
const ProfileSheet = lazySheet(
  async () => (await import('#/people/profile/ProfileSheet')).ProfileSheet,
);

function TopProfile() {
  // With the profiles a and b in the list, b is shown. An empty list gives undefined, and no sheet
  // is rendered.
  const target = useStorePart(useAccount().navigation.state, (now) => now.profiles.at(-1));
  return target ? <Profile target={target} /> : null;
}

function Profile({ target }: { target: ProfileTarget }) {
  const account = useAccount();
  // The first argument is empty because this feature has no inputs of its own. The report action,
  // for instance, arrives through this merge.
  const inputs = mergeInputs<ProfileInputs>(
    {},
    useEachFeature((feature) => feature.useProfileInputs),
  );
  return (
    <ProfileSheet
      target={target}
      chats={useStore(account.chats)}
      meId={account.userId}
      live={useLiveChats().live}
      knownFor={accountPeople.use().knownFor}
      loadBlocked={chatApi.blocked}
      onClose={account.navigation.closeProfile}
      {...profileHandlers(account, inputs)}
    />
  );
}

function useContactsInputs() {
  const { navigation, userId: meId } = useAccount();
  const inputs = useMemo<Pick<ContactsScreenProps, 'onProfile'>>(
    () => ({
      onProfile(userId, seed) {
        // Only a person not yet in PEOPLE is registered, so a seed doesn't replace what is known.
        // This comes before showProfile, so the name is there when the profile opens.
        if (seed && meId && !PEOPLE.has(userId)) {
          registerPeople([{ userId, name: seed.name, username: seed.username }], meId);
        }
        navigation.showProfile({ kind: 'person', userId });
      },
    }),
    [navigation, meId],
  );
  return useLiveChats().live ? inputs : undefined;
}

export const profiles: Feature = {
  Overlay: TopProfile,
  useContactsInputs,
};
