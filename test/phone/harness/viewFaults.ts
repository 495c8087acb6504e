/** Finds what a release build drops without a warning, although it works in the browser. */
import { componentsOf } from '../layout/describe';
import { type ShadowNode, textOf } from './shadowNode';
import { isField, isText, type View } from './view';

const LENGTH_STYLE =
  /^(min|max)?(width|height)$|^(margin|padding|inset)|^(row|column)?gap$|^(top|left|right|bottom|flexBasis|fontSize|lineHeight)$/i;
const LENGTH_TEXT = /^(auto|-?[\d.]+%)$/;
const KEYWORDS: Record<string, string[]> = {
  position: ['absolute', 'relative', 'static'],
  display: ['flex', 'none', 'contents'],
  overflow: ['visible', 'hidden', 'scroll'],
};
/** Set on purpose for the browser alone; the phone loses nothing by ignoring them. */
const BROWSER_STYLES = ['visibility', 'touchAction'];

function isSupported(name: string, value: unknown, knownStyles: object): boolean {
  if (value === undefined || value === null || BROWSER_STYLES.includes(name)) return true;
  if (!(name in knownStyles)) return false;
  if (typeof value !== 'string') return true;
  return KEYWORDS[name]?.includes(value) ?? (!LENGTH_STYLE.test(name) || LENGTH_TEXT.test(value));
}

export function viewFaults(view: View, knownStyles: object | undefined): string[] {
  if (view.type === 'RCTRawText') {
    const [parent] = view.ancestors;
    const isInText = parent && (isText(parent) || isField(parent));
    return isInText ? [] : [`Text outside <Text>: "${view.text}"`];
  }
  if (!knownStyles) return [];
  return Object.entries(view.style)
    .filter(([name, value]) => !isSupported(name, value, knownStyles))
    .map(([name, value]) => `Unsupported style ${name}: ${JSON.stringify(value)} on ${view.type}`);
}

/**
 * Where only one child of a row grows or shrinks, and it does both, the phone's layout engine takes
 * its width for 0. The row then never wraps, and squeezes that child instead.
 */
export function wrapFaults({ props, children }: ShadowNode): string[] {
  const inFlow = children.filter((child) => child.props.position !== 'absolute');
  if (props.flexWrap !== 'wrap' || inFlow.length < 2) return [];
  const flexible = inFlow.filter(
    ({ props: { flex, flexGrow, flexShrink } }) => flex || flexGrow || flexShrink,
  );
  const [only, second] = flexible;
  if (!only || second || only.props.flexBasis === 0) return [];
  const { flex, flexGrow = flex, flexShrink } = only.props;
  if (!flexGrow || !flexShrink) return [];
  return [`A row that can't wrap squeezes "${textOf(only)}" (${componentsOf(only)})`];
}
