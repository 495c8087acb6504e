/** How a list says that it may not be up to date. */

import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius } from '#/ui/theme/tokens';

/** Missing while all is well: "first" until the first contact, "offline" while there is none. */
export type SyncState = 'first' | 'offline';

export interface OfflineNoticeProps {
  state: SyncState;
  onRetry?(): void;
}

export const OfflineNotice = ({ state, onRetry }: OfflineNoticeProps) =>
  state === 'first' ? <Waiting /> : <Offline onRetry={onRetry} />;

/** Every start passes through this state, mostly too quickly to be worth moving the list for. */
const QUIET_MS = 1000;

function Waiting() {
  const t = useT();
  const { c } = useTheme();
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setShown(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isShown) return null;
  return (
    <View role="alert" aria-live="polite" style={[styles.bar, styles.waiting]}>
      <Spinner size={16} color={c['fg-3']} />
      <AppText size="small" tone="fg-2" style={styles.fill}>
        {t('mob.net.waiting')}
      </AppText>
    </View>
  );
}

function Offline({ onRetry }: Pick<OfflineNoticeProps, 'onRetry'>) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View
      role="alert"
      aria-live="polite"
      style={[styles.bar, styles.offline, { backgroundColor: c['surface-2'] }]}
    >
      <View style={styles.icon}>
        <Icon name="wifiOff" size={18} color={c['warn-fg']} />
      </View>
      <View style={styles.fill}>
        <AppText size="small" tone="fg-2" cap="none" style={styles.text}>
          {t('mob.inbox.offline')}
        </AppText>
        {onRetry && (
          <Tap role="button" onPress={onRetry} hitSlop={6} style={styles.retry}>
            <AppText size="small" weight="600" tone="accent">
              {t('mob.common.retry')}
            </AppText>
          </Tap>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', gap: 10, marginHorizontal: GUTTER, marginBottom: 8 },
  waiting: { alignItems: 'center', paddingVertical: 4 },
  offline: { paddingHorizontal: 14, borderRadius: radius.md },
  fill: { flex: 1 },
  icon: { paddingTop: 11 },
  text: { paddingTop: 10, paddingBottom: 2 },
  retry: {
    alignSelf: 'flex-start',
    minHeight: 34,
    marginLeft: -8,
    marginBottom: 4,
    paddingHorizontal: 8,
    borderRadius: radius.sm,
    overflow: 'hidden',
    justifyContent: 'center',
  },
});
