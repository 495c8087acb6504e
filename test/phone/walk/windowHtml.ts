/** Draws a laid-out window as HTML: every view is a box at its own place. */
import { INSETS } from '../harness/standIn';
import type { Props } from '../harness/view';
import { type Box, isModalBox, modalsIn } from '../layout/box';
import { cssColor, placedHtml } from './css';
import { svgHtml } from './svgHtml';
import { textHtml } from './textHtml';

/**
 * The keys are the middle part of the prop names: `TopLeft` reads `borderTopLeftRadius` and writes
 * `border-top-left-radius`. The sides below work in the same way.
 */
const CORNERS = {
  TopLeft: 'top-left',
  TopRight: 'top-right',
  BottomRight: 'bottom-right',
  BottomLeft: 'bottom-left',
};
const SIDES = { Top: 'top', Right: 'right', Bottom: 'bottom', Left: 'left' };
const BAR = 'rgba(0,0,255,0.07)';
const KEYBOARD = 'rgba(69,90,100,0.91)';

/** What native code would draw. */
const PLACEHOLDERS: [type: RegExp, style: Props][] = [
  [/Image/, { background: 'repeating-linear-gradient(45deg,#bbb,#bbb 6px,#ccc 6px,#ccc 12px)' }],
  [/^AndroidSwitch/, { background: '#999', 'border-radius': 14 }],
  [/^AndroidProgressBar/, { border: '3px dotted #888', 'border-radius': '50%' }],
  [/^(?!RCT|Android|RNC|RNSVG|Window)/, { background: '#99aabb88' }],
];

/**
 * A transform is either a flat list of matrix numbers or a list of steps. Steps keep their order,
 * because moving and then turning differs from the reverse: `[{ translateX: 10 }, { rotate:
 * '45deg' }]` becomes `translateX(10px) rotate(45deg)`.
 */
function transformCss(transform: unknown): string | undefined {
  if (!Array.isArray(transform)) return undefined;
  if (typeof transform[0] === 'number') return `matrix3d(${transform.join(',')})`;
  return transform
    .flatMap((step: object) => Object.entries(step))
    .filter(([name]) => name !== 'perspective')
    .map(([name, value]) => {
      // Only a numeric translation needs a unit. A scale must stay a bare number, and strings such
      // as `45deg` bring their own.
      const isLength = name.startsWith('translate') && typeof value === 'number';
      return `${name}(${value}${isLength ? 'px' : ''})`;
    })
    .join(' ');
}

interface Shadow {
  offsetX: number;
  offsetY: number;
  blurRadius?: number;
  spreadDistance?: number;
  color?: unknown;
  inset?: boolean;
}

/**
 * A `boxShadow` list wins over the elevation, even when it is empty. An elevation of 4 gives `0
 * 4px 6px #0003`.
 */
function shadowCss({ boxShadow, elevation }: Props): string | undefined {
  if (!Array.isArray(boxShadow)) return elevation ? `0 ${elevation}px 6px #0003` : undefined;
  const layers = (boxShadow as Shadow[]).map(
    ({ offsetX, offsetY, blurRadius = 0, spreadDistance = 0, color, inset }) =>
      `${inset ? 'inset ' : ''}${offsetX}px ${offsetY}px ${blurRadius}px ${spreadDistance}px ${cssColor(color) ?? '#0003'}`,
  );
  return layers.join(',');
}

/**
 * A corner's own radius wins even if it is 0, so one corner can stay square in a rounded box.
 * Corners without any radius are undefined and dropped by `cssText`.
 */
function cornersCss(props: Props): Props {
  const corners = Object.entries(CORNERS).map(([name, css]) => [
    `border-${css}-radius`,
    props[`border${name}Radius`] ?? props.borderRadius,
  ]);
  return Object.fromEntries(corners);
}

/** A layer of its own, because CSS would place children inside the border. */
function borderHtml({ props }: Box): string {
  // A side's own width and colour win over the common ones. A width of 0 leaves the side out, and
  // a box without any side gets no layer.
  const lines = Object.entries(SIDES).flatMap(([name, css]) => {
    const width = props[`border${name}Width`] ?? props.borderWidth;
    const color = cssColor(props[`border${name}Color`] ?? props.borderColor) ?? '#000';
    return width ? [[`border-${css}`, `${width}px ${props.borderStyle ?? 'solid'} ${color}`]] : [];
  });
  if (lines.length === 0) return '';
  return placedHtml({ inset: '0', ...cornersCss(props), ...Object.fromEntries(lines) }, '');
}

function boxHtml(box: Box): string {
  // `windowHtml` draws each modal as a layer of its own, so drawing it here would show it twice.
  if (isModalBox(box)) return '';
  const { type, props, x, y, width, height, scroll } = box;
  // Opacity and z-index are strings because `cssText` would add `px` to numbers. The z-index of 0
  // keeps a child's own z-index within its parent. The placeholder comes last, so it replaces the
  // background and corners set above it.
  const style = {
    ...{ left: x, top: y, width, height },
    background: cssColor(props.backgroundColor),
    ...cornersCss(props),
    overflow: scroll || props.overflow === 'hidden' ? 'hidden' : undefined,
    opacity: String(props.opacity ?? ''),
    'z-index': String(props.zIndex ?? 0),
    transform: transformCss(props.transform),
    'box-shadow': shadowCss(props),
    ...PLACEHOLDERS.find(([pattern]) => pattern.test(type))?.[1],
  };
  // From here `svgHtml` draws all descendants, so `boxHtml` never sees the views inside a drawing.
  if (type.startsWith('RNSVG')) return placedHtml(style, svgHtml(box));
  const content = box.children.map(boxHtml).join('');
  // Only the children move: scrolled down by 120, they sit at -120 while the border stays, and the
  // box's hidden overflow cuts them off.
  const scrolled = scroll
    ? placedHtml({ left: -scroll.x, top: -scroll.y, width: '100%', height: '100%' }, content)
    : content;
  // Later parts are painted over earlier ones, so children cover the border and the text.
  return placedHtml(style, borderHtml(box) + (box.paragraph ? textHtml(box) : '') + scrolled);
}

/** The app's window, the windows of open modals above it, and then the system's bars and keyboard. */
export function windowHtml(window: Box, keyboardHeight: number): string {
  // Each layer starts at the picture's corner whatever its place in the tree. The type `Window` is
  // one that no placeholder pattern matches.
  const layers = [window, ...modalsIn(window)].map((layer) =>
    boxHtml({ ...layer, type: 'Window', x: 0, y: 0 }),
  );
  const bar = (style: Props) =>
    placedHtml({ left: 0, width: '100%', 'z-index': '99', ...style }, '');
  // The keyboard comes last and covers the bottom bar. At a height of 0 it shows nothing.
  return [
    ...layers,
    bar({ top: 0, height: INSETS.top, background: BAR }),
    bar({ bottom: 0, height: INSETS.bottom, background: BAR }),
    bar({ bottom: 0, height: keyboardHeight, background: KEYBOARD }),
  ].join('');
}
