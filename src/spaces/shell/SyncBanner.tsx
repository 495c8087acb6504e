/** Tells which of the user's changes still wait for the server, and which ones it refused. */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet } from 'react-native';
import { ApiError } from '#/base/errors';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { cleanLine } from '#/model/text/cleanText';
import { spaceErrorText } from '#/spaces/core/spaceTexts';
import { OUTDATED } from '#/spaces/core/sync/types';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { copyToClipboard } from '#/ui/overlays/copying';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { GUTTER, space } from '#/ui/theme/tokens';
import { type RefusedEntry, refusedEntries } from './refusedEntries';

/** An ordinary send ends sooner, so the banner doesn't flash on every edit. */
const SETTLE_MS = 2000;
/**
 * The rest is only counted: with five refused entries, three are shown and the line below them
 * says 2 more. Dismissing one moves the next up.
 */
const MAX_REFUSED_ROWS = 3;
/** Enough to recognise an entry. The whole text can be copied. */
const MAX_TITLE = 120;

/** True once `isOn` has been true for a while without a break. */
function useLasting(isOn: boolean): boolean {
  const [hasLasted, setLasted] = useState(false);
  // Each change of isOn clears the timer and the result, so the time starts again from zero. On
  // for 1.5 seconds, off, then on again takes another full 2 seconds.
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => setLasted(true), SETTLE_MS);
    return () => {
      clearTimeout(timer);
      setLasted(false);
    };
  }, [isOn]);
  // isOn is checked here too, because the cleanup runs only after the render in which it turns
  // false. Without it, that render would still report true.
  return isOn && hasLasted;
}

type SyncBannerProps = Pick<
  SpaceHandle,
  'pending' | 'state' | 'confirmed' | 'offline' | 'ready' | 'retry' | 'dismiss'
>;

export function SyncBanner(props: SyncBannerProps) {
  const { pending, state, confirmed, offline, ready, retry, dismiss } = props;
  const t = useT();
  const lang = useLocale();
  // Entries are grouped again only when the changes, the states they are compared with, or the
  // language differ.
  const refused = useMemo(
    () => refusedEntries({ pending, state, confirmed }, lang),
    [pending, state, confirmed, lang],
  );
  // Counts failed changes as well as those on their way. Refused ones are left out, since they
  // have notices of their own.
  const n = pending.filter(({ status }) => status !== 'rejected').length;
  const isFailing = pending.some(({ status }) => status === 'failed');
  // Both conditions feed one timer, so going from offline to sending doesn't start the wait again.
  const isSettled = useLasting(n > 0 || offline);
  // The space's own back-off can last a minute longer than the outage.
  useRetryOnResume(offline ? retry : undefined);

  // A failure is told at once, and everything else only after the wait. With one failed change and
  // two waiting ones, the text is about all 3. Being offline with nothing to send is mentioned
  // only when the space is ready. The retry button comes with a failure or with an empty queue,
  // not with changes that are merely waiting.
  function statusText() {
    if (isFailing) return t('mob.space.banner.waitingOffline', { n });
    if (!isSettled) return undefined;
    if (n > 0) return t('mob.space.banner.waiting', { n });
    return ready ? t('mob.space.banner.offline') : undefined;
  }
  const status = statusText();
  // This return has to stay below the hooks, which React needs to be called in the same order on
  // each render.
  if (!status && refused.length === 0) return null;

  return (
    <WhileRoomy>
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
        {refused.slice(0, MAX_REFUSED_ROWS).map((entry) => (
          <RefusedNotice
            key={entry.ids[0]}
            entry={entry}
            onDismiss={() => entry.ids.forEach(dismiss)}
          />
        ))}
        {refused.length > MAX_REFUSED_ROWS && (
          <Muted>{t('mob.space.banner.more', { n: refused.length - MAX_REFUSED_ROWS })}</Muted>
        )}
      </CappedScroll>
    </WhileRoomy>
  );
}

/**
 * An entry can stand for several changes. Its first id is the key of the row, and dismissing it
 * dismisses all of its ids.
 */
function RefusedNotice({ entry, onDismiss }: { entry: RefusedEntry; onDismiss(): void }) {
  const t = useT();
  // An entry without an error code is explained as invalid_op. The code is wrapped in an ApiError
  // because spaceErrorText works on errors. A half transfer that was outdated gets only the
  // transfer text; with another code it gets both lines.
  const { text, error = 'invalid_op', isHalfTransfer } = entry;
  // "Not saved" alone would be wrong: the other side of the transfer was.
  const explanation = [
    !(isHalfTransfer && error === OUTDATED) && spaceErrorText(new ApiError(400, error, '')),
    isHalfTransfer && t('mob.ledger.halfTransfer'),
  ];
  // A title that reaches the limit counts as cut and gets an ellipsis. Copying takes the whole
  // text.
  const title = cleanLine(text, MAX_TITLE);
  const copy = () => copyToClipboard(text, t('shared.share.copied'));
  return (
    <Notice
      tone="danger"
      title={title.length < MAX_TITLE ? title : `${title}…`}
      action={text ? { label: t('shared.share.copy'), onPress: copy } : undefined}
      onDismiss={onDismiss}
    >
      {explanation.filter(Boolean).join('\n')}
    </Notice>
  );
}

const styles = StyleSheet.create({
  banner: { gap: space.xs, paddingHorizontal: GUTTER, paddingTop: space.sm },
});
