/** The list of servers. Inside a sheet the add form replaces it; elsewhere the form gets a sheet. */

import { View } from 'react-native';
import { SCOPE, type ServerEntry } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Stack } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import { AddForm } from './AddForm';
import { type ServerRow, useServers } from './useServers';

/**
 * The parent owns the adding flag, and this view only asks for changes through setAdding. With
 * inSheet true, the parent must already supply a sheet around the view.
 */
export interface ServerListViewProps {
  inSheet: boolean;
  adding: boolean;
  setAdding(adding: boolean): void;
}

export function ServerListView({ inSheet, adding, setAdding }: ServerListViewProps) {
  const t = useT();
  const servers = useServers();

  // The refresh comes first so that the new row is in the list when the form closes. Then
  // servers.use asks whether to switch; declining skips only the switch and doesn't take the
  // server out of the list.
  function onAdded({ id, name }: ServerEntry) {
    servers.refresh();
    setAdding(false);
    void servers.use({ id, name });
  }

  const form = adding && <AddForm onAdded={onAdded} onCancel={() => setAdding(false)} />;
  // The surrounding sheet already serves as the form's frame, so the form is returned alone. The
  // hooks above run in both cases, which keeps their order stable and the list's state alive while
  // the form shows.
  if (inSheet && form) return form;
  return (
    <Stack gap="sm">
      <RowGroup>
        <View role="radiogroup" aria-label={t('shared.server.title')}>
          {servers.rows.map((row) => (
            <ServerItem
              key={row.id}
              row={row}
              isBusy={row.id === servers.busyId}
              onUse={() => void servers.use(row)}
              onRemove={row.host === undefined ? undefined : () => void servers.remove(row)}
            />
          ))}
        </View>
        <ListRow
          icon="plus"
          tone="accent"
          title={t('shared.server.add')}
          onPress={() => {
            // Clears an error left by an earlier switch or removal and reads the list again before
            // the form opens.
            servers.refresh();
            setAdding(true);
          }}
        />
      </RowGroup>
      <ErrorText>{servers.error}</ErrorText>
      {servers.rows.length === 1 && <Muted>{t('shared.server.empty')}</Muted>}
      <Muted>{t('shared.server.note')}</Muted>
      {form && (
        <Sheet sticky title={t('shared.server.add')} onClose={() => setAdding(false)}>
          {form}
        </Sheet>
      )}
    </Stack>
  );
}

/**
 * A row without onRemove gets no trash button. That is the built-in server, which is recognised by
 * its missing host.
 */
interface ServerItemProps {
  row: ServerRow;
  isBusy: boolean;
  onUse(): void;
  onRemove?(): void;
}

function ServerItem({ row, isBusy, onUse, onRemove }: ServerItemProps) {
  const t = useT();
  const { id, name, host } = row;
  // SCOPE is the id of the server in use. Pressing that row has no effect, because servers.use
  // returns early for it, but an added server in use can still be removed.
  const inUse = id === SCOPE;
  return (
    <ListRow
      radio
      checked={inUse}
      title={name}
      subtitle={host}
      numberOfLines={1}
      label={inUse ? `${name}, ${t('shared.server.inUse')}` : t('shared.server.use', { name })}
      right={inUse && <Badge tone="accent" label={t('shared.server.inUse')} />}
      actions={
        onRemove && (
          <IconButton
            danger
            icon="trash"
            size={20}
            label={t('shared.server.remove', { name })}
            onPress={onRemove}
          />
        )
      }
      busy={isBusy}
      onPress={onUse}
    />
  );
}
