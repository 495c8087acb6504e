/** The people whom the user has blocked. */
import { useState } from 'react';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import { chatApi } from '#/net/clients';
import { alertBlockFailed } from '#/people/blockDialogs';
import type { PageProps } from '#/settings/types';
import { TextButton } from '#/ui/controls/TextButton';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { PersonRow } from '#/ui/layout/PersonRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useLoad } from '#/ui/state/useLoad';

export function BlockedUsers({ onUnblock }: Pick<PageProps, 'onUnblock'>) {
  const t = useT();
  const { value, failed, reload } = useLoad(() => chatApi.blocked(), []);
  // Ids unblocked since this list was mounted. They are filtered out of the loaded list, so a row
  // disappears without another request.
  const [unblocked, setUnblocked] = useState<readonly string[]>([]);
  // Stays undefined until the list has loaded. The empty text below relies on this: undefined
  // means loading, an empty array means nobody is blocked.
  const users = value?.filter(({ id }) => !unblocked.includes(id));
  const undo = t('shared.block.undo');

  async function unblock(id: UserId) {
    try {
      // The row is hidden only after this has succeeded. On a failure the id isn't added, so the
      // person stays in the list and can be tried again.
      await onUnblock(id);
      // Adds to the latest array, because two unblocks can overlap and each must keep the other's
      // id.
      setUnblocked((ids) => [...ids, id]);
    } catch (error) {
      alertBlockFailed(error);
    }
  }

  return (
    <RowGroup title={t('mob.settings.blocked')} help={t('web.onb.set.priv.blockedFooter')}>
      {failed && <LoadFailed onRetry={reload} />}
      {!failed && !users?.length && (
        <EmptyText>{t(users ? 'web.onb.set.priv.blockedEmpty' : 'mob.common.loading')}</EmptyText>
      )}
      {users?.map(({ id, name }) => (
        <PersonRow
          key={id}
          person={{ name, hue: hueOf(id) }}
          actions={
            <TextButton
              label={undo}
              accessibilityLabel={`${undo}: ${name}`}
              onPress={() => unblock(id)}
            />
          }
        />
      ))}
    </RowGroup>
  );
}
