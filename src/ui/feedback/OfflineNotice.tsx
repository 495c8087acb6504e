/** Tells above a list that it may be out of date. */

import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Spinner } from '#/ui/controls/Spinner';
import { aboveList } from '#/ui/frame/listLayout';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { Notice } from './Notice';

/** "first" until the first contact, "offline" while there is none. */
export type SyncState = 'first' | 'offline';

export interface OfflineNoticeProps {
  state: SyncState;
  onRetry?(): void;
}

export const OfflineNotice = ({ state, onRetry }: OfflineNoticeProps) =>
  state === 'first' ? <Waiting /> : <Offline onRetry={onRetry} />;

/** Every start passes through this state, usually so briefly that the notice would only flicker. */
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
    <View role="alert" aria-live="polite" style={[aboveList, styles.waiting]}>
      <Spinner size={16} color={c['fg-3']} />
      <AppText size="small" tone="fg-2" style={styles.fill}>
        {t('mob.net.waiting')}
      </AppText>
    </View>
  );
}

function Offline({ onRetry }: Pick<OfflineNoticeProps, 'onRetry'>) {
  const t = useT();
  return (
    <Notice
      role="alert"
      tone="neutral"
      icon="wifiOff"
      action={onRetry && { label: t('mob.common.retry'), onPress: onRetry }}
      style={aboveList}
    >
      {t('mob.inbox.offline')}
    </Notice>
  );
}

const styles = StyleSheet.create({
  waiting: { flexDirection: 'row', alignItems: 'center', gap: space.sm, paddingVertical: space.xs },
  fill: { flex: 1 },
});
