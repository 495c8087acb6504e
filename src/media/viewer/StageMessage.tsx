/** What the viewer shows in place of a picture or video: a spinner, or why it can't be shown. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { ON_MEDIA } from '#/media/onMedia';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Spinner } from '#/ui/controls/Spinner';
import { space } from '#/ui/theme/tokens';

/** Free space at each side, so that the paging arrows don't cover the text. */
export const ARROW_ROOM = 64;

export function StageLoading() {
  const t = useT();
  return (
    <View style={[styles.centre, styles.untouchable]}>
      <Spinner size={36} color={ON_MEDIA.ink} label={t('mob.image.loading')} />
    </View>
  );
}

export function StageFailure({ text, onRetry }: { text: string; onRetry?(): void }) {
  const t = useT();
  return (
    <View style={styles.centre}>
      <AppText role="alert" size="input" style={styles.text}>
        {text}
      </AppText>
      {onRetry && <Button variant="secondary" label={t('shared.ui.retry')} onPress={onRetry} />}
    </View>
  );
}

const styles = StyleSheet.create({
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.lg,
    paddingHorizontal: ARROW_ROOM,
  },
  // A swipe that began on the spinner would be lost when the spinner goes away.
  untouchable: { pointerEvents: 'none' },
  text: { textAlign: 'center' },
});
