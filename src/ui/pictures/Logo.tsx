/** Draws the brand mark. */
import { useId } from 'react';
import { View } from 'react-native';
import Svg, { LinearGradient, Path, Stop } from 'react-native-svg';
import { Defs } from './Defs';
import { type MarkGradient, mark } from './mark';

export interface LogoProps {
  /** Width. */
  size?: number;
}

/**
 * The height follows the width through the viewBox's proportions, rounded to whole units: 32 * 96
 * / 96 gives 32.
 */
export function Logo({ size = 32 }: LogoProps) {
  // Gradient ids are global to the page, so each logo needs its own.
  const id = useId().replace(/[^a-zA-Z0-9]/g, '');
  const { x, y, w, h } = mark.viewBox;
  // The letter must match the suffix of an id given to a gradient below, since a path finds its
  // paint only by that id: with id `r1`, `fill('t')` gives `url(#r1t)`.
  const fill = (letter: string) => `url(#${id}${letter})`;
  return (
    <View accessible role="img" aria-label="Quelmor">
      <Svg width={size} height={Math.round((size * h) / w)} viewBox={`${x} ${y} ${w} ${h}`}>
        <Defs>
          <Gradient id={`${id}l`} gradient={mark.gradients.left} />
          <Gradient id={`${id}r`} gradient={mark.gradients.right} />
          <Gradient id={`${id}t`} gradient={mark.gradients.tail} />
        </Defs>
        <Path d={mark.tail} fill={fill('t')} />
        <Path d={mark.leftArm} fill={fill('l')} />
        <Path d={mark.rightArm} fill={fill('r')} />
      </Svg>
    </View>
  );
}

/**
 * The end points count in viewBox units, as the paths do, so the colours keep their place on the
 * mark at every size. Offsets serve as keys and must differ within a gradient.
 */
function Gradient({ id, gradient }: { id: string; gradient: MarkGradient }) {
  const { stops, ...line } = gradient;
  return (
    <LinearGradient id={id} gradientUnits="userSpaceOnUse" {...line}>
      {stops.map(({ offset, color }) => (
        <Stop key={offset} offset={offset} stopColor={color} />
      ))}
    </LinearGradient>
  );
}
