/** The dashboards of a group's linked spaces, and the screens that open from that list. */
import { type ReactNode, useState } from 'react';
import type { ChatId, UserId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { GroupDashboardModal } from '#/spaces/modules/groups/GroupDashboards';
import { useGroupDashboards } from '#/spaces/modules/groups/useGroupDashboards';
import { SpaceModulesSheet } from '#/spaces/shell/moduleSheets';
import { useLoad } from '#/ui/state/useLoad';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';

export type GroupModules = ReturnType<typeof useGroupModules>;

export function useGroupModules(props: {
  group: ChatRow;
  userId: UserId;
  chats: readonly ChatRow[];
}) {
  const { group, userId, chats } = props;
  const dashboards = useGroupDashboards(group.id, userId, chats, true);
  const [dashboardId, openDashboard] = useState<string>();
  const [target, setTarget] = useState<{ spaceId: ChatId; moduleId?: string }>();
  const item = dashboards.find(({ moduleId }) => moduleId === dashboardId);
  // Otherwise a dashboard that was withdrawn while open would reopen by itself when it returns.
  if (dashboardId && !item) openDashboard(undefined);
  const managed = chats.find(({ id, role }) => id === target?.spaceId && role === 'owner');
  const members = useLoad(managed && (() => chatApi.spaceMembers(managed.id)), [managed?.id]);

  useRetryOnResume(members.failed ? members.reload : undefined);

  /** Takes the place of the group's sheet while it is open. */
  let cover: ReactNode;
  if (item) {
    cover = (
      <GroupDashboardModal
        {...{ group, item, userId, chats }}
        onClose={() => openDashboard(undefined)}
      />
    );
  } else if (managed) {
    cover = (
      <SpaceModulesSheet
        chat={managed}
        meId={userId}
        members={members.value ?? []}
        initialModuleId={target?.moduleId}
        onClose={() => setTarget(undefined)}
      />
    );
  }
  const manage = (spaceId: ChatId, moduleId?: string) => setTarget({ spaceId, moduleId });
  return { dashboards, cover, openDashboard, manage };
}
