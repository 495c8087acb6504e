/** The shortcuts to shared dashboards above a group's messages. They load with the first group. */
import { useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { useStore } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { lazyScreen } from '#/ui/frame/lazyScreen';

/**
 * Puts a banner above the messages of live groups and hands it the group, the user's id and the
 * rows of all the account's chats. The import sits inside the callback, so the module isn't loaded
 * together with this feature.
 */
const GroupDashboards = lazyScreen(
  async () => (await import('#/spaces/modules/groups/GroupDashboards')).GroupDashboards,
);

function Shortcuts({ group }: { group: ChatRow }) {
  const { userId, chats } = useAccount();
  const rows = useStore(chats);
  return userId ? <GroupDashboards group={group} userId={userId} chats={rows} /> : null;
}

export const groupDashboards: Feature = {
  // The check comes before Shortcuts mounts, so other chats don't subscribe to the list of chats
  // here.
  ChatBanner: ({ chat }) =>
    chat.type === 'group' && chat.live ? <Shortcuts group={chat} /> : null,
};
