/** Draws one of the app's icons. Icons carry no words: the control around them has the label. */
import { memo, type ReactNode, useId } from 'react';
import Svg, { ClipPath, G, Path } from 'react-native-svg';
import { Defs } from '#/ui/pictures/Defs';
import { useTheme } from '#/ui/theme/theme';
import { type IconName, iconShapes } from './iconPaths';

export type { IconName } from './iconPaths';

export interface IconProps {
  name: IconName;
  size?: number;
  color?: string;
  /** Width of the line on the grid of 24. */
  stroke?: number;
}

/** A struck-out icon leaves room on one side of the stroke, so that it stays readable when small. */
const CUT = 'M-2 -2V26H26ZM2 -2H26V22Z';

export const Icon = memo(function Icon({ name, size = 22, color, stroke = 1.8 }: IconProps) {
  const { c } = useTheme();
  const ink = color ?? c['fg-2'];
  const { d, fill, cut } = iconShapes[name];
  const shape = (
    <>
      {d && <Path d={d} />}
      {fill && <Path d={fill} fill={ink} stroke="none" />}
    </>
  );
  return (
    <Svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke={ink}
      strokeWidth={stroke}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      {cut ? <StruckOut>{shape}</StruckOut> : shape}
    </Svg>
  );
});

function StruckOut({ children }: { children: ReactNode }) {
  // In a browser, ids are global to the page. Icons that share a clip path disappear when the first
  // of them is on a hidden screen.
  const id = useId().replace(/\W/g, '');
  return (
    <>
      <Defs>
        <ClipPath id={id}>
          <Path d={CUT} />
        </ClipPath>
      </Defs>
      <G clipPath={`url(#${id})`}>{children}</G>
      <Path d="M4 4l16 16" />
    </>
  );
}
