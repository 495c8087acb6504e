/** One picture of the viewer, with pinch, double tap, page swipe and zoom buttons. */
import { useState } from 'react';
import { Animated, type ImageLoadEvent, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { gestureSurface } from '#/media/gestureSurface';
import { usePicture } from '#/media/usePicture';
import type { MessageRow } from '#/model/records';
import { TokenImage } from '#/ui/pictures/TokenImage';
import { fitSize, MAX_SCALE, type Size } from '#/ui/pictures/zoomView';
import { space, TOUCH } from '#/ui/theme/tokens';
import { isZoomed } from './pictureGesture';
import { StageButton } from './StageButton';
import { StageFailure, StageLoading } from './StageMessage';
import { useZoom, type ZoomOptions } from './useZoom';

/**
 * Each press multiplies the scale: 1, 1.5, 2.25. Zooming out uses the inverse, so it undoes one
 * press.
 */
const ZOOM_STEP = 1.5;
/** On a phone held sideways, the arrow to the next picture would cover a zoom button. */
const LOW_STAGE = 4 * TOUCH;

/**
 * The zoom itself belongs to the caller and comes in as `view`; this component adds the size of
 * the picture, which it learns only on loading.
 */
export function PictureStage({ m, ...options }: { m: MessageRow } & Omit<ZoomOptions, 'picture'>) {
  const t = useT();
  // `true` because opening the viewer counts as asking for the picture, so its download doesn't
  // wait for others.
  const { source, problem, onError, retry } = usePicture(m, true);
  // A width of 0 means "not loaded yet" and keeps the spinner up. The caller keys this component
  // by the message, so another picture starts again from 0.
  const [natural, setNatural] = useState<Size>({ w: 0, h: 0 });
  // The size at which the whole picture fits the box. It is worked out anew when the box changes,
  // for instance when the phone is turned.
  const picture = fitSize(natural, options.box);
  const { handlers, transform, zoomBy } = useZoom({ ...options, picture });
  const onLoad = ({ nativeEvent: { source: size } }: ImageLoadEvent) =>
    setNatural({ w: size.width, h: size.height });

  // The image is mounted under the spinner, since only its own `onLoad` can end the loading. The
  // zoom buttons are siblings of the gesture surface, not children, so pressing them doesn't start
  // a gesture. Zooming in is disabled slightly below MAX_SCALE, because a multiplied scale may
  // miss the exact limit by a rounding error. Only a failed download offers a retry; bytes that
  // can't be decoded would fail again.
  return (
    <>
      <View {...handlers} style={[styles.stage, gestureSurface]}>
        {!problem && natural.w === 0 && <StageLoading />}
        {!problem && source && (
          <Animated.View style={[styles.picture, { transform }]}>
            <TokenImage
              source={source}
              aria-label={m.fileName || t('mob.media.photo')}
              resizeMode="contain"
              // Decoding at the displayed size would blur the picture when it is zoomed.
              resizeMethod="scale"
              onLoad={onLoad}
              onError={onError}
              style={StyleSheet.absoluteFill}
            />
          </Animated.View>
        )}
        {problem === 'failed' && <StageFailure text={t('mob.image.failed')} onRetry={retry} />}
        {problem === 'cannotShow' && <StageFailure text={t('mob.image.cannotShow')} />}
      </View>
      {!problem && (
        <View style={[styles.zoom, options.box.h < LOW_STAGE && styles.besideArrow]}>
          <StageButton
            icon="minus"
            label={t('mob.image.zoomOut')}
            disabled={!isZoomed(options.view)}
            onPress={() => zoomBy(1 / ZOOM_STEP)}
          />
          <StageButton
            icon="plus"
            label={t('mob.image.zoomIn')}
            disabled={options.view.scale >= MAX_SCALE - 0.01}
            onPress={() => zoomBy(ZOOM_STEP)}
          />
        </View>
      )}
    </>
  );
}

/**
 * The picture ignores touches, so they land on the stage with its handlers. `besideArrow` adds up
 * the arrow's distance from the edge, its width and a gap, which puts the zoom buttons to the left
 * of it.
 */
const styles = StyleSheet.create({
  stage: { flex: 1, overflow: 'hidden' },
  picture: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  zoom: {
    position: 'absolute',
    right: space.md,
    bottom: space.md,
    flexDirection: 'row',
    gap: space.sm,
  },
  besideArrow: { right: space.sm + TOUCH + space.sm },
});
