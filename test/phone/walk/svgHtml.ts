/** Turns react-native-svg's native views back into SVG. */
import type { Props } from '../harness/view';
import type { Box } from '../layout/box';
import { attributesHtml, cssColor } from './css';

/**
 * A type that has no entry here is drawn as a `g`, so its children still appear.
 */
const TAGS: Record<string, string> = {
  RNSVGPath: 'path',
  RNSVGCircle: 'circle',
  RNSVGRect: 'rect',
  RNSVGLine: 'line',
  RNSVGEllipse: 'ellipse',
  RNSVGMask: 'mask',
  RNSVGClipPath: 'clipPath',
  RNSVGDefs: 'defs',
  RNSVGLinearGradient: 'linearGradient',
};
/**
 * These props have the same names in SVG and are copied as they are. A `g` gets none of them.
 */
const SHAPE = [
  'd',
  'cx',
  'cy',
  'r',
  'x',
  'y',
  'width',
  'height',
  'rx',
  'ry',
  'x1',
  'y1',
  'x2',
  'y2',
];
/**
 * The native number is the index, here and in the joins: 1 gives `round`. A number outside the
 * list gives undefined, and the attribute is left out.
 */
const LINE_CAPS = ['butt', 'round', 'square'];
const LINE_JOINS = ['miter', 'round', 'bevel'];

interface Brush {
  type: number;
  payload?: unknown;
  brushRef?: string;
}

/**
 * An empty brush has to be written as `none`, because SVG fills with black by default. A reference
 * to a gradient wins over a colour. Brushes that are neither take `currentColor`, which is the
 * colour that `svgHtml` sets on the root.
 */
function paint(brush: unknown): string {
  if (!brush) return 'none';
  const { type, payload, brushRef } = brush as Brush;
  if (brushRef) return `url(#${brushRef})`;
  return type === 0 ? (cssColor(payload) ?? 'none') : 'currentColor';
}

/**
 * What stays undefined gets no attribute, so the element inherits it from the group around it.
 * With a `propList` of only `stroke`, a path has its own stroke and the group's fill.
 */
function strokeAndFill(props: Props): Props {
  // Only these were set on the view itself. The others hold defaults.
  const own = (props.propList as string[] | undefined) ?? [];
  return {
    fill: own.includes('fill') ? paint(props.fill) : undefined,
    stroke: own.includes('stroke') ? paint(props.stroke) : undefined,
    'stroke-width': own.includes('strokeWidth') ? props.strokeWidth : undefined,
    'stroke-linecap': own.includes('strokeLinecap')
      ? LINE_CAPS[Number(props.strokeLinecap)]
      : undefined,
    'stroke-linejoin': own.includes('strokeLinejoin')
      ? LINE_JOINS[Number(props.strokeLinejoin)]
      : undefined,
    'stroke-dasharray': (props.strokeDasharray as unknown[] | undefined)?.join?.(' '),
    'stroke-dashoffset': props.strokeDashoffset,
  };
}

/**
 * The list alternates offset and colour: `[0, red, 1, blue]` makes a stop at index 0 and another
 * at index 2, and the odd indexes give nothing.
 */
function gradientStops({ gradient }: Props): string {
  const values = (gradient ?? []) as number[];
  const stops = values.map((offset, at) =>
    at % 2 ? '' : `<stop offset="${offset}" stop-color="${cssColor(values[at + 1])}"/>`,
  );
  return stops.join('');
}

/**
 * Calls itself for the children, so groups, masks and definitions keep their nesting. The name
 * becomes the id, because masks, clip paths and brushes refer to it with `url(#…)`.
 */
function elementHtml({ type, props, children }: Box): string {
  const tag = TAGS[type] ?? 'g';
  const matrix = Array.isArray(props.matrix) && `matrix(${props.matrix.join(',')})`;
  const attributes = {
    ...strokeAndFill(props),
    ...Object.fromEntries(SHAPE.map((name) => [name, tag === 'g' ? undefined : props[name]])),
    id: props.name,
    opacity: props.opacity,
    transform: matrix || undefined,
    mask: props.mask ? `url(#${props.mask})` : undefined,
    'clip-path': props.clipPath ? `url(#${props.clipPath})` : undefined,
    gradientUnits: props.gradientUnits ? 'userSpaceOnUse' : undefined,
  };
  // A gradient's stops come from its `gradient` prop, not from child views.
  const inner =
    tag === 'linearGradient' ? gradientStops(props) : children.map(elementHtml).join('');
  return `<${tag}${attributesHtml(attributes)}>${inner}</${tag}>`;
}

/**
 * The drawing fills the div that `boxHtml` has placed for it. Without a `vbWidth` there is no
 * viewBox, and one unit of the drawing is one pixel.
 */
export function svgHtml({ props, children }: Box): string {
  const { minX, minY, vbWidth, vbHeight } = props;
  const attributes = {
    viewBox: vbWidth ? [minX, minY, vbWidth, vbHeight].join(' ') : undefined,
    ...{ width: '100%', height: '100%', color: cssColor(props.color) },
  };
  return `<svg${attributesHtml(attributes)}>${children.map(elementHtml).join('')}</svg>`;
}
