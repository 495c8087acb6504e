/** Tells which of the user's changes still wait for the server, and which ones it refused. */
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { ApiError } from '#/base/errors';
import { useT } from '#/i18n/t';
import { spaceErrorText } from '#/spaces/core/spaceTexts';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { GUTTER, space } from '#/ui/theme/tokens';

/** An ordinary send ends sooner, so the banner doesn't flash on every edit. */
const SETTLE_MS = 2000;
const MAX_REFUSED_ROWS = 3;

/** True once `isOn` has been true for a while without a break. */
function useLasting(isOn: boolean): boolean {
  const [hasLasted, setLasted] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => setLasted(true), SETTLE_MS);
    return () => {
      clearTimeout(timer);
      setLasted(false);
    };
  }, [isOn]);
  return isOn && hasLasted;
}

type SyncBannerProps = Pick<SpaceHandle, 'pending' | 'offline' | 'ready' | 'retry' | 'dismiss'>;

export function SyncBanner({ pending, offline, ready, retry, dismiss }: SyncBannerProps) {
  const t = useT();
  const refused = pending.filter(({ status }) => status === 'rejected');
  const n = pending.length - refused.length;
  const isFailing = pending.some(({ status }) => status === 'failed');
  const isSettled = useLasting(n > 0 || offline);
  // The space's own back-off can last a minute longer than the outage.
  useRetryOnResume(offline ? retry : undefined);

  function statusText() {
    if (isFailing) return t('mob.space.banner.waitingOffline', { n });
    if (!isSettled) return undefined;
    if (n > 0) return t('mob.space.banner.waiting', { n });
    return ready ? t('mob.space.banner.offline') : undefined;
  }
  const status = statusText();
  if (!status && refused.length === 0) return null;

  return (
    <CappedScroll share={0.35} contentContainerStyle={styles.banner}>
      {!!status && (
        <Notice
          tone="neutral"
          icon={isFailing || offline ? 'wifiOff' : 'clock'}
          action={
            isFailing || n === 0 ? { label: t('mob.common.retry'), onPress: retry } : undefined
          }
        >
          {status}
        </Notice>
      )}
      {refused.slice(0, MAX_REFUSED_ROWS).map(({ id, error = 'invalid_op' }) => (
        <Notice
          key={id}
          tone="danger"
          action={{ label: t('mob.space.dismiss'), onPress: () => dismiss(id) }}
        >
          {spaceErrorText(new ApiError(400, error, ''))}
        </Notice>
      ))}
      {refused.length > MAX_REFUSED_ROWS && (
        <Muted>{t('mob.space.banner.more', { n: refused.length - MAX_REFUSED_ROWS })}</Muted>
      )}
    </CappedScroll>
  );
}

const styles = StyleSheet.create({
  banner: { gap: space.xs, paddingHorizontal: GUTTER, paddingTop: space.sm },
});
