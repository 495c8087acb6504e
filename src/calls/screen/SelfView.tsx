/** The small picture in the corner: the user's own camera, or after a swap the other person's. */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { offAll } from '#/base/listeners';
import { after } from '#/calls/running/callContext';
import { useT } from '#/i18n/t';
import { callAudio } from '#/platform/calls/callAudio';
import { VideoView } from '#/platform/calls/VideoView';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Avatar } from '#/ui/pictures/Avatar';
import { GUTTER, space } from '#/ui/theme/tokens';
import { CallText, night, WHITE } from './callLook';
import type { Face, Stage } from './callStage';

export const SELF_VIEW_WIDTH = 112;
/**
 * Used for the tile's own corners and for the video surfaces, so that both have the same shape.
 */
const CORNER = 10;
/** A video surface appears some time after its view. */
const ROUND_AFTER_MS = [250, 1200];

export interface SelfViewProps {
  stage: Stage;
  me: Face;
  isSettled: boolean;
  isFrontCamera: boolean;
  onSwap(): void;
}

/**
 * The tile has three states: the small video, an empty tile while a video exists but isn't
 * settled, and the avatar with a note when there is no video. The swap button is drawn last and
 * covers the whole tile, but it takes no presses until the stage has settled.
 */
export function SelfView({ stage, me, isSettled, isFrontCamera, onSwap }: SelfViewProps) {
  const t = useT();
  const { smallVideo, isSwapped, canSwap } = stage;
  // Undefined while unsettled, so the effect runs again when the video returns, even if it is the
  // same track, and also when the track changes.
  const shownId = isSettled ? smallVideo?.sid : undefined;
  useEffect(() => {
    // Not every platform has to provide this function. Where it exists, the corners are rounded
    // 250 ms and again 1200 ms after the video is shown, which also reaches a surface that appears
    // late. Both timers are cancelled when the track changes or the view goes away.
    const round = callAudio.roundVideoViews;
    if (shownId && round)
      return offAll(...ROUND_AFTER_MS.map((ms) => after(ms, () => round(CORNER))));
  }, [shownId]);
  return (
    <View style={styles.tile}>
      {smallVideo && isSettled && (
        <VideoView isOnTop track={smallVideo} mirror={isFrontCamera && !isSwapped} />
      )}
      {!smallVideo && (
        <>
          <Avatar {...me} size={64} dark />
          <Icon name="videoOff" size={16} color={WHITE} />
          <CallText isDim size="caption" cap="chrome" style={styles.caption}>
            {t('shared.call.cameraOff')}
          </CallText>
        </>
      )}
      {canSwap && (
        <Tap
          role="button"
          feedback="none"
          aria-label={t('mob.call.swap')}
          disabled={!isSettled}
          onPress={onSwap}
          style={StyleSheet.absoluteFill}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  tile: {
    position: 'absolute',
    top: 0,
    right: GUTTER,
    width: SELF_VIEW_WIDTH,
    height: 160,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    borderRadius: CORNER,
    overflow: 'hidden',
    backgroundColor: night['surface-3'],
  },
  caption: { textAlign: 'center' },
});
