/** The picture of an image message, with its loading and retry states. Key it by the message's id. */

import { useEffect, useState } from 'react';
import { type ImageLoadEvent, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { usePicture } from '#/media/usePicture';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { TokenImage } from '#/ui/pictures/TokenImage';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { bubbleImageRatio, createRatioCache } from './bubbleImage';

const DEFAULT_RATIO = 4 / 3;
const ratios = createRatioCache();

export interface LiveImageProps {
  m: MessageRow;
  /** Of the button that opens the picture. */
  label: string;
  onPress?(): void;
  onLongPress?(): void;
  /** The picture's bytes exist but can't be rendered. */
  onBroken?(): void;
  /** A fixed shape, in place of the picture's own. */
  ratio?: number;
  /** A small tile, which has no room for the retry text. */
  compact?: boolean;
}

export function LiveImage(props: LiveImageProps) {
  const { m, label, onPress, onLongPress, onBroken, compact } = props;
  const t = useT();
  const { c } = useTheme();
  const { source, problem, onError, retry } = usePicture(m);
  const { aspectRatio, onLoad } = useRatio(m, props.ratio);
  useEffect(() => {
    if (problem === 'cannotShow') onBroken?.();
  }, [problem, onBroken]);
  const hasFailed = problem === 'failed';
  return (
    <Tap
      role="button"
      aria-label={hasFailed ? t('mob.image.retry') : label}
      onPress={hasFailed ? () => retry(true) : onPress}
      onLongPress={onLongPress}
      delayLongPress={HOLD_MS}
      style={[styles.box, { aspectRatio, backgroundColor: c['surface-3'] }]}
    >
      {!problem && !source && <Spinner />}
      {!problem && source && (
        <TokenImage
          source={source}
          aria-label={m.fileName || t('mob.image.fallback')}
          resizeMode="cover"
          resizeMethod="resize"
          onLoad={onLoad}
          onError={onError}
          style={StyleSheet.absoluteFill}
        />
      )}
      {problem && (
        <View style={styles.problem}>
          <Icon
            name={hasFailed ? 'refresh' : 'imageOff'}
            size={compact ? 20 : 24}
            color={c['fg-2']}
          />
          {hasFailed && !compact && (
            <AppText size="small" tone="fg-2" cap="ui" style={styles.text}>
              {t('mob.image.retry')}
            </AppText>
          )}
        </View>
      )}
    </Tap>
  );
}

function useRatio({ mediaId, preview }: MessageRow, fixed?: number) {
  const [known, setKnown] = useState(() => (fixed ? undefined : ratios.get(mediaId, preview)));
  // Also runs when an upload ends, so that the ratio carries over to the media id.
  useEffect(() => {
    if (known) ratios.set(known, mediaId, preview);
  }, [known, mediaId, preview]);
  const onLoad = ({ nativeEvent: { source } }: ImageLoadEvent) =>
    setKnown(bubbleImageRatio(source.width, source.height) ?? known);
  return { aspectRatio: fixed ?? known ?? DEFAULT_RATIO, onLoad: fixed ? undefined : onLoad };
}

const styles = StyleSheet.create({
  box: { width: '100%', alignItems: 'center', justifyContent: 'center' },
  problem: { alignItems: 'center', gap: space.sm, padding: space.md },
  text: { textAlign: 'center' },
});
