/** The list of servers. Its form for adding one takes its place in a sheet, else opens in one. */
import { StyleSheet, View } from 'react-native';
import { SCOPE, type ServerEntry } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { Sheet } from '#/ui/overlays/Sheet';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';
import { AddForm } from './AddForm';
import { type ServerRow, useServers } from './useServers';

export interface ServerListViewProps {
  inSheet: boolean;
  adding: boolean;
  setAdding(adding: boolean): void;
}

export function ServerListView({ inSheet, adding, setAdding }: ServerListViewProps) {
  const t = useT();
  const { c } = useTheme();
  const servers = useServers();

  function onAdded({ id, name }: ServerEntry) {
    servers.refresh();
    setAdding(false);
    void servers.use({ id, name });
  }

  const form = adding && <AddForm onAdded={onAdded} onCancel={() => setAdding(false)} />;
  if (inSheet && form) return form;
  return (
    <View style={styles.view}>
      <View
        role="radiogroup"
        aria-label={t('shared.server.title')}
        style={[styles.group, { backgroundColor: c['surface-2'] }]}
      >
        {servers.rows.map((row) => (
          <ServerItem
            key={row.id}
            row={row}
            isBusy={row.id === servers.busyId}
            onUse={() => void servers.use(row)}
            onRemove={row.host === undefined ? undefined : () => void servers.remove(row)}
          />
        ))}
        <Tap
          role="button"
          onPress={() => {
            servers.refresh();
            setAdding(true);
          }}
          style={styles.use}
        >
          <View style={styles.mark}>
            <Icon name="plus" size={20} color={c.accent} />
          </View>
          <AppText size="input" weight="600" tone="accent">
            {t('shared.server.add')}
          </AppText>
        </Tap>
      </View>
      {!!servers.error && (
        <AppText size="small" tone="danger" role="alert" aria-live="polite" style={styles.note}>
          {servers.error}
        </AppText>
      )}
      {servers.rows.length === 1 && <Note text={t('shared.server.empty')} />}
      <Note text={t('shared.server.note')} />
      {form && (
        <Sheet sticky title={t('shared.server.add')} onClose={() => setAdding(false)}>
          {form}
        </Sheet>
      )}
    </View>
  );
}

const Note = ({ text }: { text: string }) => (
  <AppText size="meta" tone="fg-3" cap="none" style={styles.note}>
    {text}
  </AppText>
);

interface ServerItemProps {
  row: ServerRow;
  isBusy: boolean;
  onUse(): void;
  onRemove?(): void;
}

function ServerItem({ row, isBusy, onUse, onRemove }: ServerItemProps) {
  const t = useT();
  const { c } = useTheme();
  const { id, name, host } = row;
  const inUse = id === SCOPE;
  return (
    <View style={[styles.item, { borderBottomColor: c.line }]}>
      <Tap
        role="radio"
        aria-checked={inUse}
        aria-busy={isBusy}
        aria-label={
          inUse ? `${name}, ${t('shared.server.inUse')}` : t('shared.server.use', { name })
        }
        onPress={onUse}
        style={styles.use}
      >
        <View
          style={[
            styles.mark,
            styles.ring,
            inUse
              ? { borderColor: c.accent, backgroundColor: c.accent }
              : { borderColor: c['line-strong'] },
          ]}
        >
          {inUse && <Icon name="check" size={14} stroke={2.8} color={c['accent-fg']} />}
        </View>
        <View style={styles.names}>
          <AppText size="input" weight="600" numberOfLines={1}>
            {name}
          </AppText>
          {!!host && (
            <AppText size="meta" tone="fg-3" numberOfLines={1}>
              {host}
            </AppText>
          )}
        </View>
        {isBusy && <Spinner />}
        {inUse && !isBusy && (
          <View style={[styles.badge, { backgroundColor: c['accent-soft'] }]}>
            <AppText size="caption" weight="600" tone="accent-strong" cap="chrome">
              {t('shared.server.inUse')}
            </AppText>
          </View>
        )}
      </Tap>
      {onRemove && (
        <Tap
          role="button"
          aria-label={t('shared.server.remove', { name })}
          onPress={onRemove}
          style={styles.remove}
        >
          <View style={[styles.mark, styles.ring, { borderColor: c.danger }]}>
            <Icon name="minus" size={14} stroke={2.4} color={c.danger} />
          </View>
        </Tap>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  view: { gap: 10 },
  group: { borderRadius: radius.lg, overflow: 'hidden' },
  item: { flexDirection: 'row', alignItems: 'center', borderBottomWidth: 1 },
  use: {
    flex: 1,
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  names: { flex: 1 },
  note: { paddingHorizontal: 4, lineHeight: 18 },
  mark: { width: 22, height: 22, alignItems: 'center', justifyContent: 'center' },
  ring: { borderWidth: 1.5, borderRadius: 11 },
  badge: { paddingHorizontal: 8, paddingVertical: 2, borderRadius: 10 },
  remove: {
    width: 44,
    height: 44,
    marginRight: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
    overflow: 'hidden',
  },
});
