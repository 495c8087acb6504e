/**
 * A browser drops the focus when the focused control is removed, hidden or disabled. For somebody
 * who moves with the Tab key, this puts it back: on the control that opened what has just closed,
 * or else on the control that stands where the lost one stood.
 */
import { ancestorsOf, controlsIn, isShown, nameOf } from './controls.web';

/** A control as it stood when it had the focus. */
interface Place {
  control: HTMLElement;
  name: string;
  ancestors: HTMLElement[];
  /** All controls that were on screen then. */
  controls: HTMLElement[];
  wasDisabled?: boolean;
}

const MAX_OPENERS = 20;
const CHANGES = { subtree: true, childList: true, attributeFilter: ['class', 'disabled', 'inert'] };

/** The last focused control of the app and of each modal, oldest first. */
let places: Place[] = [];
/** The controls that were pressed, oldest first. Any of them may have opened something. */
let openers: Place[] = [];
let standIn: HTMLElement | undefined;
let paneToEnter: HTMLElement | undefined;

/** Whether nothing has the focus, or only a control that was chosen here for lack of a better one. */
export const isFocusFree = (): boolean =>
  document.activeElement === document.body || document.activeElement === standIn;

/** The pane's first control takes the focus, unless the user or the pane moves it before that. */
export function enterWhenLoaded(pane: HTMLElement): void {
  if (openers.length > 0) paneToEnter = pane;
}

const placeOf = (control: HTMLElement): Place => ({
  control,
  name: nameOf(control),
  ancestors: ancestorsOf(control),
  controls: controlsIn(document.body),
});

const layerOf = (place: Place) => place.ancestors.at(-1) ?? place.control;

/** A row's name starts with its title; what follows may have changed meanwhile. */
const titleOf = (name: string) => name.split(/[,:]/)[0];

/** The opener itself if it is near, or the control that was rendered anew in its place. */
function findAgain({ control, name, controls }: Place, lost: Place, near: HTMLElement[]) {
  if (control.isConnected) return near.includes(control) ? control : undefined;
  const known = new Set([...controls, ...lost.controls]);
  const added = controlsIn(document.body).filter((other) => !known.has(other));
  return (
    added.find((other) => nameOf(other) === name) ??
    added.find((other) => titleOf(nameOf(other)) === titleOf(name))
  );
}

function takeOpener(lost: Place, near: HTMLElement[]): HTMLElement | undefined {
  for (const [at, opener] of [...openers.entries()].reverse()) {
    if (layerOf(opener) !== layerOf(lost)) continue;
    // What was there before the press wasn't opened by it.
    if (opener.control === lost.control || opener.controls.includes(lost.control)) continue;
    const found = findAgain(opener, lost, near);
    if (!found) continue;
    openers = openers.slice(0, at);
    return found;
  }
  return undefined;
}

function neighbour({ control, controls }: Place, near: HTMLElement[]): HTMLElement | undefined {
  const before = new Set(controls.slice(0, Math.max(controls.indexOf(control), 0)));
  return near[near.findLastIndex((other) => before.has(other)) + 1] ?? near.at(-1);
}

function successor(lost: Place): HTMLElement | undefined {
  if (isShown(lost.control)) {
    // A busy button gets the focus back once it is enabled; until then Tab continues from it. Any
    // other control that is still there was left on purpose, perhaps for the browser's own bar.
    lost.wasDisabled ||= lost.control.matches(':disabled');
    return lost.wasDisabled ? lost.control : undefined;
  }
  for (const ancestor of lost.ancestors) {
    const near = controlsIn(ancestor);
    if (near.length > 0) return takeOpener(lost, near) ?? neighbour(lost, near);
  }
  // The next screen is still loading.
  return undefined;
}

function recover(): void {
  const focused = document.activeElement;
  if (paneToEnter?.contains(focused)) paneToEnter = undefined;
  const entry = paneToEnter && controlsIn(paneToEnter)[0];
  if (!entry && focused && focused !== document.body && isShown(focused)) return;
  const lost = places.findLast((place) => isShown(layerOf(place)));
  standIn = entry ?? (lost ? successor(lost) : controlsIn(document.body)[0]);
  if (entry) paneToEnter = undefined;
  standIn?.focus();
}

export function keepFocusOnScreen(): void {
  let isActive = false;
  let isScheduled = false;
  const changes = new MutationObserver(() => {
    if (isScheduled) return;
    isScheduled = true;
    requestAnimationFrame(() => {
      isScheduled = false;
      if (isActive) recover();
    });
  });

  function remember(control: EventTarget | null) {
    if (!isActive || !(control instanceof HTMLElement) || control === document.body) return;
    const place = placeOf(control);
    const isOther = (other: Place) =>
      layerOf(other).isConnected && layerOf(other) !== layerOf(place);
    places = [...places.filter(isOther), place];
    return place;
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, target } = event;
    const isInField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    const isPress = (key === 'Enter' || key === ' ') && !isInField;
    if (!isPress && key !== 'Tab') return;
    // A key that is still held must not press the next control too: it may be another "Remove".
    if (isPress && event.repeat && target === standIn) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    standIn = undefined;
    paneToEnter = undefined;
    isActive = true;
    changes.observe(document.body, CHANGES);
    const place = remember(target);
    if (place && isPress && !event.repeat) openers = [...openers.slice(1 - MAX_OPENERS), place];
  }

  function onPointerDown() {
    isActive = false;
    changes.disconnect();
    places = [];
    openers = [];
    paneToEnter = undefined;
  }

  document.addEventListener('focusin', ({ target }) => remember(target), true);
  document.addEventListener('keydown', onKeyDown, true);
  document.addEventListener('pointerdown', onPointerDown, true);
}
