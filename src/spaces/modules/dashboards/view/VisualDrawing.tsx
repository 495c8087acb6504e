/** Draws the shapes of a visual in the theme's colours, and fades all but the picked value. */
import { Circle, Path, Rect, Text } from 'react-native-svg';
import {
  inkOnShape,
  ON_SHAPE,
  rectsByItem,
  themedFill,
} from '#/spaces/modules/dashboards/visuals/colors';
import type { DashboardVisual, VisualShape } from '#/spaces/modules/dashboards/visuals/types';
import { shapePress } from '#/ui/controls/shapePress';
import { useLoad } from '#/ui/state/useLoad';
import { useTheme } from '#/ui/theme/theme';
import { Canvas } from './Canvas';
import type { Picking } from './ValueList';

const FADED = 0.23;
const LABEL_SIZE = 11;
/** Labels keep their size on the screen in a narrow drawing, as far as their cells allow. */
const MAX_LABEL_SIZE = 16;

export function VisualDrawing({ visual, picked, toggle }: Picking & { visual: DashboardVisual }) {
  const { c } = useTheme();
  const rects = rectsByItem(visual.shapes);

  function paintOf({ fill, opacity, item }: VisualShape) {
    const ground = rects.get(item ?? '');
    return {
      fill: fill === ON_SHAPE ? inkOnShape(ground?.fill, ground?.opacity, c) : themedFill(fill, c),
      opacity: picked && item && item !== picked ? Math.min(FADED, opacity ?? 1) : opacity,
      ...(item && shapePress(() => toggle(item))),
    };
  }

  return (
    <Canvas height={visual.height}>
      {(scale) =>
        visual.shapes.map((shape, at) => (
          <Shape
            // biome-ignore lint/suspicious/noArrayIndexKey: shapes hold no state and have no ids.
            key={at}
            shape={shape}
            paint={paintOf(shape)}
            fontSize={Math.min(MAX_LABEL_SIZE, Math.max(LABEL_SIZE, LABEL_SIZE / scale))}
            seam={c.surface}
          />
        ))
      }
    </Canvas>
  );
}

interface ShapeProps {
  shape: VisualShape;
  paint: { fill: string; opacity?: number };
  fontSize: number;
  /** A thin line in this colour parts neighbours of the same or a similar colour. */
  seam: string;
}

function Shape({ shape, paint, fontSize, seam }: ShapeProps) {
  switch (shape.kind) {
    case 'land':
      return <Land {...paint} transform={shape.transform} />;
    case 'path':
      return <Path d={shape.path} fillRule="evenodd" {...paint} />;
    case 'circle':
      return <Circle cx={shape.x} cy={shape.y} r={shape.radius} {...paint} />;
    case 'rect': {
      const { x, y, width, height, item } = shape;
      return <Rect {...{ x, y, width, height }} rx={2} stroke={item && seam} {...paint} />;
    }
    case 'label':
      return (
        <Text
          x={shape.x}
          // The baseline moves down as the text grows, so that it stays centred.
          y={shape.y + (fontSize - LABEL_SIZE) / 3}
          textAnchor="middle"
          fontFamily="sans-serif"
          fontSize={fontSize}
          fontWeight="600"
          {...paint}
        >
          {shape.text}
        </Text>
      );
  }
}

/** Until the outline has loaded, and if it can't be, the places stand on a plain background. */
function Land(props: ShapeProps['paint'] & { transform: string }) {
  const { value } = useLoad(() => import('#/spaces/modules/dashboards/visuals/worldLand'), []);
  return value ? <Path d={value.dashboardWorldLand} fillRule="evenodd" {...props} /> : null;
}
