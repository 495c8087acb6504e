/** A native view on the screen, as journeys and stand-ins see it. */
export type Props = Record<string, unknown>;

export interface View {
  /** The native name: `RCTView`, `RCTText`, `AndroidTextInput`, `RNCWebView` … */
  type: string;
  tag: number;
  /** The props that React last rendered, event handlers included. */
  readonly props: Props;
  /** The `style` prop, flattened. */
  readonly style: Props;
  /** All text inside the view. */
  readonly text: string;
  /** The nearest one first. */
  ancestors: View[];
  /** Dispatches one of React Native's own events (`topTouchStart`, `topChange`), which may bubble. */
  dispatch(event: string, payload?: object): void;
  /** Calls a handler prop (`onMessage`) with `{ nativeEvent }`, for the events of a package's view. */
  emit(handler: string, nativeEvent?: object): void;
}

/** A string must equal the whole label or text. */
export type Name = string | RegExp;

const TEXT_TYPES = ['RCTText', 'RCTVirtualText', 'RCTSelectableText'];

export const isText = (view: View) => TEXT_TYPES.includes(view.type);
export const isField = (view: View) => view.type === 'AndroidTextInput';
export const isModal = (view: View) => view.type === 'RCTModalHostView';

export const selfOrAncestor = (view: View, test: (view: View) => unknown) =>
  [view, ...view.ancestors].some(test);

/** What a view can be found by: its accessibility label, its text, or a field's placeholder. */
export function namesOf(view: View): string[] {
  const { accessibilityLabel, 'aria-label': ariaLabel, placeholder } = view.props;
  const names = [
    accessibilityLabel ?? ariaLabel,
    isText(view) && view.text,
    isField(view) && placeholder,
  ];
  return names.filter((name): name is string => typeof name === 'string' && name !== '');
}

export const hasName = (view: View, name: Name) =>
  namesOf(view).some((own) => (typeof name === 'string' ? own === name : name.test(own)));

export const roleOf = ({ props }: View) => props.role ?? props.accessibilityRole;

/**
 * Screens that stay mounted behind the current one are hidden in this way, but not their modals, which
 * have windows of their own.
 */
export function isCovered(view: View): boolean {
  const family = [view, ...view.ancestors];
  const outside = family.findIndex(isModal);
  return family
    .slice(1, outside < 0 ? undefined : outside)
    .some(({ props }) => props.importantForAccessibility === 'no-hide-descendants');
}

export const isChecked = (view: View) =>
  selfOrAncestor(view, ({ props }) => (props.accessibilityState as Props | undefined)?.checked);

export const isDisabled = (view: View) =>
  selfOrAncestor(
    view,
    ({ props, style }) =>
      (props.accessibilityState as Props | undefined)?.disabled ||
      props.editable === false ||
      (props.pointerEvents ?? style.pointerEvents) === 'none',
  );
