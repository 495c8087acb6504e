/** Names a view so that a person finds it in the source. */
import type { Fiber, ShadowNode } from '../harness/shadowNode';
import type { Box } from './box';

interface Component {
  name?: string;
  displayName?: string;
  /** Of `forwardRef` and `memo`. */
  render?: Component;
  type?: Component;
}

/** Components that are everywhere, and so tell nothing. */
const GENERAL =
  /^(View|Text|Pressable|ScrollView|Animated|Anonymous|AppText|Fragment|Touchable|Context|render|Virtualized|CellRenderer|FlatList|Row|Column)|^$/;
const MAX_COMPONENTS = 4;
const MAX_LETTERS = 60;

const componentName = ({ displayName, name, render, type }: Component): string =>
  displayName || name || (render && componentName(render)) || (type && componentName(type)) || '';

/** The components around a view, the nearest first. */
export function componentsOf({ instance }: Pick<ShadowNode, 'instance'>): string {
  const names: string[] = [];
  for (let at: Fiber | undefined = instance.fiber; at; at = at.return) {
    if (!at.type || typeof at.type === 'string') continue;
    const name = componentName(at.type as Component);
    if (!GENERAL.test(name) && names.at(-1) !== name) names.push(name);
  }
  return names.slice(0, MAX_COMPONENTS).join(' < ');
}

export function textOfBox({ paragraph, children }: Box): string {
  if (!paragraph) return children.map(textOfBox).filter(Boolean).join(' ');
  const lines = paragraph.lines.map(({ pieces }) => pieces.map(({ text }) => text).join(''));
  return lines.join(paragraph.brokenWord ? '' : ' ');
}

export function nameOfBox(box: Box): string {
  const { accessibilityLabel, 'aria-label': ariaLabel } = box.props;
  return String(accessibilityLabel ?? ariaLabel ?? (textOfBox(box) || box.type)).slice(
    0,
    MAX_LETTERS,
  );
}
