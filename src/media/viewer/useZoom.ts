/**
 * The zoom of the picture on the stage. During a gesture it drives animated values, so that moving
 * a finger renders nothing; the view is committed when the gesture ends.
 */
import { useEffect, useRef, useState } from 'react';
import { Animated, type GestureResponderEvent, type ViewProps } from 'react-native';
import { clampView, type Size, type ZoomView, zoomAt } from '#/ui/pictures/zoomView';
import { createPictureGesture } from './pictureGesture';

export interface ZoomOptions {
  view: ZoomView;
  onView(view: ZoomView): void;
  onPage(step: 1 | -1): void;
  box: Size;
  picture: Size;
  /** The stage's top left corner in the window. */
  origin: { x: number; y: number };
}

export function useZoom({ view, onView, onPage, box, picture, origin }: ZoomOptions) {
  const [gesture] = useState(() => createPictureGesture());
  const [values] = useState(() => ({
    shift: new Animated.ValueXY(),
    scale: new Animated.Value(1),
  }));
  const live = useRef(view);
  const stage = () => ({ view: live.current, box, picture });

  function show(next: ZoomView) {
    live.current = next;
    values.shift.setValue(next);
    values.scale.setValue(next.scale);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the sizes are new objects on every render
  useEffect(() => show(clampView(view, box, picture)), [view, box.w, box.h, picture.w, picture.h]);

  const pointsOf = ({ nativeEvent }: GestureResponderEvent) =>
    nativeEvent.touches.map(({ identifier, pageX, pageY }) => ({
      id: identifier,
      x: pageX - origin.x - box.w / 2,
      y: pageY - origin.y - box.h / 2,
    }));

  const handlers: ViewProps = {
    onStartShouldSetResponder: () => true,
    onResponderTerminationRequest: () => false,
    onResponderGrant: (event) => gesture.start(pointsOf(event)),
    onResponderStart: (event) => gesture.setPointers(pointsOf(event)),
    onResponderEnd: (event) => gesture.setPointers(pointsOf(event)),
    onResponderMove: (event) => show(gesture.move(pointsOf(event), stage())),
    onResponderTerminate: () => onView(live.current),
    onResponderRelease() {
      const ended = gesture.release(stage());
      onView(ended.view);
      if (ended.page) onPage(ended.page);
    },
  };

  return {
    handlers,
    transform: [...values.shift.getTranslateTransform(), { scale: values.scale }],
    zoomBy: (factor: number) => onView(zoomAt(live.current, factor, 0, 0, box, picture)),
  };
}
