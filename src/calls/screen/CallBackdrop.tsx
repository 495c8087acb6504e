/** What lies behind the call's texts: a glow in the chat's colour, or shades on top of a video. */
import { memo, useId } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { LinearGradient, RadialGradient, Rect, Stop } from 'react-native-svg';
import { Defs } from '#/ui/pictures/Defs';
import { night } from './callLook';

/**
 * `turn` is added to the chat's hue in degrees. It is also the React key and part of the
 * gradient's id, so no two discs may share it.
 */
const DISCS = [
  { turn: 0, cx: '15%', cy: '18%' },
  { turn: 60, cx: '90%', cy: '72%' },
];

/** The position from the top and the opacity at each stop. */
const SHADES = [
  [0, 0.75],
  [0.28, 0],
  [0.68, 0],
  [1, 0.85],
] as const;

/**
 * Paints one full-size rectangle per disc; each gradient fades to nothing, so the discs blend
 * where they overlap.
 */
export const Glow = memo(function Glow({ hue }: { hue: number }) {
  // React's ids may contain punctuation that does not belong in a `url(#…)` reference.
  const id = useId().replace(/\W/g, '');
  return (
    <View aria-hidden style={StyleSheet.absoluteFill}>
      <Svg width="100%" height="100%">
        <Defs>
          {DISCS.map(({ turn, cx, cy }) => {
            // Keeps the hue within the circle: 330 turned by 60 gives 390, which becomes 30.
            const color = `hsl(${(hue + turn) % 360}, 70%, 42%)`;
            return (
              <RadialGradient key={turn} id={id + turn} cx={cx} cy={cy} r="65%">
                <Stop offset={0} stopColor={color} stopOpacity={0.4} />
                <Stop offset={1} stopColor={color} stopOpacity={0} />
              </RadialGradient>
            );
          })}
        </Defs>
        {DISCS.map(({ turn }) => (
          <Rect key={turn} width="100%" height="100%" fill={`url(#${id}${turn})`} />
        ))}
      </Svg>
    </View>
  );
});

/**
 * Darkens the top and the bottom, where texts and buttons need contrast, and leaves the video
 * clear between 28% and 68% of the height.
 */
export const VideoShades = memo(function VideoShades() {
  const id = useId().replace(/\W/g, '');
  return (
    <View aria-hidden style={StyleSheet.absoluteFill}>
      <Svg width="100%" height="100%">
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="0" y2="1">
            {SHADES.map(([offset, opacity]) => (
              <Stop key={offset} offset={offset} stopColor={night.bg} stopOpacity={opacity} />
            ))}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  );
});
