/** A dashboard that is shared with a group, over the whole window and read-only. */
import { useMemo, useState } from 'react';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { GroupDashboardEntry } from '#/net/types';
import { Loading } from '#/spaces/modules/controls/Loading';
import type { DashboardFilters } from '#/spaces/modules/dashboards/types';
import { GroupDashboardView } from '#/spaces/modules/dashboards/view/GroupDashboardView';
import { useSpaceModules } from '#/spaces/modules/useSpaceModules';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Body } from '#/ui/frame/Body';
import { PageModal } from '#/ui/frame/Page';

export interface GroupDashboardModalProps {
  group: ChatRow;
  item: GroupDashboardEntry;
  userId: UserId;
  /** The dashboard follows the revision of its space, if that is among them. */
  chats: readonly ChatRow[];
  onClose(): void;
}

export function GroupDashboardModal({
  group,
  item,
  userId,
  chats,
  onClose,
}: GroupDashboardModalProps) {
  const { spaceId, moduleId } = item;
  const t = useT();
  // The same api object serves until the space or the user changes. The model and the view both
  // receive it, so a new one on every render would look to them like a new source.
  const api = useMemo(() => chatApi.spaceModules(spaceId, userId), [spaceId, userId]);
  // Undefined when the user has no chat row for the space, as a member of the group needn't be in
  // it.
  const rev = chats.find(({ id }) => id === spaceId)?.rev;
  const model = useSpaceModules(api, rev, { initialSelected: moduleId, skipList: true });
  const { data: module, error, refresh } = model;
  // The filters live as long as this modal: each opening starts with today and no categories.
  const [filters, setFilters] = useState<DashboardFilters>({ period: 'today', categories: [] });
  // The three parts of the body are chosen independently. When an error arrives while a module is
  // held, the message stands above the dashboard instead of replacing it; the loading sign needs
  // both to be absent. The entry's own title fills the header until the module is there.
  return (
    <PageModal
      title={module?.title ?? item.title}
      subtitle={group.name}
      backLabel={t('shared.modules.close')}
      onBack={onClose}
    >
      <Body gap="md">
        {!!error && <LoadFailed text={error} onRetry={refresh} />}
        {module && <GroupDashboardView {...{ module, filters, setFilters }} readModule={api.get} />}
        {!module && !error && <Loading />}
      </Body>
    </PageModal>
  );
}
