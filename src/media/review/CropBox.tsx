/** A photo with a crop rectangle that is moved by its inside and resized by its corners. */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, Image, StyleSheet, View } from 'react-native';
import { gestureSurface } from '#/media/gestureSurface';
import { ON_MEDIA } from '#/media/onMedia';
import {
  type CropHandle,
  cornersOf,
  cropHandleAt,
  dragCrop,
  fitRect,
  type ViewRect,
} from '#/media/photos/photoEdit';
import type { CropRect, RenderedImage } from '#/platform/imageRenderer.types';
import { radius } from '#/ui/theme/tokens';

/** Leaves room for the handles, and keeps them away from the system's edge gestures. */
const MARGIN = 20;
/**
 * Reaches well beyond the drawn handle, which extends only 11 from its corner, so that a finger
 * needn't hit it exactly.
 */
const GRAB_RADIUS = 40;
const HANDLE = 22;

export interface CropBoxProps {
  base: RenderedImage;
  /**
   * In fractions of the image, not in pixels, so it stays valid when the layout changes.
   */
  crop: CropRect;
  onChange(crop: CropRect): void;
}

/**
 * How things stood when the finger came down. Each move is worked out from this and not from the
 * latest crop, so errors don't add up and a crop stopped at an edge follows the finger back.
 */
interface Drag {
  handle: CropHandle;
  from: CropRect;
  pageX: number;
  pageY: number;
}

const placed = ({ x, y, w, h }: ViewRect) =>
  ({ position: 'absolute', left: x, top: y, width: w, height: h }) as const;

export function CropBox({ base, crop, onChange }: CropBoxProps) {
  // Zero until the first layout. The width left for the image is then 0 - 40, so drawing and
  // touches both wait for `image.w > 0`.
  const [room, setRoom] = useState({ width: 0, height: 0 });
  // A ref is enough, because the redraw during a drag comes from the new `crop` that the parent
  // passes after `onChange`.
  const drag = useRef<Drag>(undefined);
  const fitted = fitRect(
    base.width,
    base.height,
    room.width - 2 * MARGIN,
    room.height - 2 * MARGIN,
  );
  // `fitRect` worked within the room inside the margins; this shifts its result to the coordinates
  // of the whole view, which touches use too.
  const image = { ...fitted, x: fitted.x + MARGIN, y: fitted.y + MARGIN };
  // With an image at x 20 that is 300 wide, a crop with x 0.1 and w 0.5 gives a box at x 50 that
  // is 150 wide.
  const box = {
    x: image.x + crop.x * image.w,
    y: image.y + crop.y * image.h,
    w: crop.w * image.w,
    h: crop.h * image.h,
  };

  function grab({ nativeEvent: { locationX, locationY, pageX, pageY } }: GestureResponderEvent) {
    const handle = cropHandleAt(locationX, locationY, box, GRAB_RADIUS);
    // A touch that hits no handle also clears the previous drag, so its moves do nothing.
    drag.current = handle && { handle, from: crop, pageX, pageY };
  }

  function move({ nativeEvent }: GestureResponderEvent) {
    if (!drag.current) return;
    const { handle, from, pageX, pageY } = drag.current;
    // Page coordinates are compared only with page coordinates. Dividing by the image's size turns
    // them into crop fractions: 30 to the right on an image 300 wide is 0.1.
    const [dx, dy] = [nativeEvent.pageX - pageX, nativeEvent.pageY - pageY];
    onChange(dragCrop(from, handle, dx / image.w, dy / image.h));
  }

  return (
    <View
      style={[styles.fill, gestureSurface]}
      onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout)}
      onStartShouldSetResponder={() => image.w > 0}
      onResponderGrant={grab}
      onResponderMove={move}
      onResponderTerminationRequest={() => false}
    >
      {image.w > 0 && <Drawing uri={base.uri} image={image} box={box} />}
    </View>
  );
}

/** Takes no touches, so that touch positions are relative to the whole box. */
function Drawing({ uri, image, box }: { uri: string; image: ViewRect; box: ViewRect }) {
  // The shades above and below take the image's full width, those at the sides only the box's
  // height, so the four never overlap and darken a corner twice. For an image from x 20 to 320 and
  // a box from 50 to 200, the side shades are 30 and 120 wide. `Math.max` catches a slightly
  // negative rest from rounding.
  const [right, bottom] = [box.x + box.w, box.y + box.h];
  const outside = {
    above: { ...image, h: box.y - image.y },
    below: { ...image, y: bottom, h: Math.max(0, image.y + image.h - bottom) },
    left: { ...box, x: image.x, w: box.x - image.x },
    right: { ...box, x: right, w: Math.max(0, image.x + image.w - right) },
  };
  return (
    <View style={styles.drawing}>
      <Image source={{ uri }} resizeMethod="resize" fadeDuration={0} style={placed(image)} />
      {Object.entries(outside).map(([side, rect]) => (
        <View key={side} style={[placed(rect), styles.shade]} />
      ))}
      <View style={[placed(box), styles.border]} />
      {cornersOf(box).map(({ handle, x, y }) => (
        <View
          key={handle}
          style={[
            placed({ x: x - HANDLE / 2, y: y - HANDLE / 2, w: HANDLE, h: HANDLE }),
            styles.handle,
          ]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  drawing: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  shade: { backgroundColor: ON_MEDIA.shade },
  border: { borderWidth: 2, borderColor: ON_MEDIA.ink },
  handle: { borderRadius: radius.pill, backgroundColor: ON_MEDIA.ink },
});
