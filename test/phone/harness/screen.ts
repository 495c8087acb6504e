/**
 * What a user sees and does on the screen. Every step waits for its target, never for a fixed time.
 * Like a person, it never gets in between a render and its effects: it lets the app finish first.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { PAUSE_MS } from '#test/lag';
import type { LayoutFault } from '../layout/layoutFaults';
import type { AppProcess } from './appProcess';
import type { Faults } from './faults';
import {
  hasName,
  isChecked,
  isCovered,
  isDisabled,
  isField,
  isModal,
  type Name,
  namesOf,
  roleOf,
  selfOrAncestor,
  type View,
} from './view';

export interface FindOptions {
  /** Tells apart views of the same name: `button`, `tab`, `heading` … */
  role?: string;
}

const TIMEOUT_MS = 20_000;
const POLL_MS = 10;
/** Animations end within this time, and only what is broken after them is a fault. */
const REST_MS = 2000;
/** Timers fire in order, so the app's shorter long-press timer runs first even on a busy machine. */
const LONG_PRESS_MS = 700;
const DRAG_STEPS = 5;

function touch(view: View, phase: 'Start' | 'Move' | 'End', dx = 0, dy = 0) {
  const [x, y] = [100 + dx, 100 + dy];
  const position = { pageX: x, pageY: y, locationX: x, locationY: y };
  const finger = { identifier: 0, target: view.tag, timestamp: performance.now(), ...position };
  const touches = phase === 'End' ? [] : [finger];
  view.dispatch(`topTouch${phase}`, { ...finger, changedTouches: [finger], touches });
}

export interface ScreenSource extends Pick<AppProcess, 'views' | 'isBusy'> {
  startStep(): void;
  /** What makes the current screen unusable. */
  layoutFaults(): LayoutFault[];
  /** Under `npm run walk:phone` it shows the screen in other sizes, and returns whether it did. */
  walk(): Promise<boolean>;
}

export function createScreen(app: ScreenSource, faults: Faults) {
  const allViews = app.views;
  let editCount = 0;
  const views = () => allViews().filter((view) => !isCovered(view));
  const names = () => [...new Set(views().flatMap(namesOf))];

  async function untilIdle() {
    const deadline = performance.now() + TIMEOUT_MS;
    do {
      await sleep(0);
      if (performance.now() > deadline) throw new Error('The app never becomes idle');
    } while (app.isBusy());
  }

  /** Polls until `read` returns something truthy. A fault of the app ends the wait at once. */
  async function waitFor<T>(read: () => T | Promise<T>, what = String(read)) {
    if (PAUSE_MS) await sleep(PAUSE_MS);
    app.startStep();
    let brokenSince: number | undefined;
    for (const deadline = performance.now() + TIMEOUT_MS; ; await sleep(POLL_MS)) {
      await untilIdle();
      faults.throwIfAny();
      const value = await read();
      if (value) {
        const broken = app.layoutFaults();
        if (broken.length === 0) {
          if (await app.walk()) continue;
          return value;
        }
        brokenSince ??= performance.now();
        if (performance.now() > brokenSince + REST_MS) {
          throw new Error(
            `The layout is broken on the phone:\n${broken.map(({ text }) => text).join('\n')}`,
          );
        }
      }
      if (performance.now() > deadline) {
        throw new Error(`Timed out waiting for ${what}. On screen: ${names().join(' | ')}`);
      }
    }
  }

  const named = (among: View[], name: Name, { role }: FindOptions = {}) =>
    among.filter((view) => hasName(view, name) && (!role || roleOf(view) === role));

  /** An open modal takes all touches. */
  function touchable(): View[] {
    const shown = views();
    const modal = shown.findLast(isModal);
    return shown.filter((view) => (!modal || view.ancestors.includes(modal)) && !isDisabled(view));
  }

  /** A control wins over a heading of the same name, and the frontmost over the others. */
  const control = (name: Name, options?: FindOptions) =>
    waitFor(() => {
      const found = named(touchable(), name, options);
      const isPressable = (view: View) => selfOrAncestor(view, ({ props }) => props.onClick);
      return found.findLast(isPressable) ?? found.at(-1);
    }, `an enabled control "${name}"`);

  const field = (name: Name) =>
    waitFor(() => named(touchable(), name).findLast(isField), `an editable field "${name}"`);

  return {
    views,
    /** Every label and text on the screen. */
    names,
    waitFor,
    /** Whether the label or text is on the screen right now. */
    has: (name: Name, options?: FindOptions) => named(views(), name, options).length > 0,
    /** Like `has`, but also finds what is mounted behind another screen or the app lock. */
    hasMounted: (name: Name) => named(allViews(), name).length > 0,
    see: (name: Name, options?: FindOptions) =>
      waitFor(() => named(views(), name, options).at(-1), `"${name}"`),
    async seeNo(name: Name, options?: FindOptions) {
      await waitFor(() => named(views(), name, options).length === 0, `"${name}" to disappear`);
    },
    /** Waits until the radio button or checkbox is on. */
    seeChecked: (name: Name) =>
      waitFor(() => named(views(), name).findLast(isChecked), `"${name}" to be checked`),
    /** Waits for a view by its native name, such as `RNCWebView`. */
    seeView: (type: string) =>
      waitFor(() => views().findLast((view) => view.type === type), `a view ${type}`),

    async press(name: Name, options?: FindOptions) {
      const view = await control(name, options);
      if (view.type === 'AndroidSwitch') view.dispatch('topChange', { value: !view.props.on });
      else for (const phase of ['Start', 'End'] as const) touch(view, phase);
      await untilIdle();
    },
    async longPress(name: Name, options?: FindOptions) {
      const view = await control(name, options);
      touch(view, 'Start');
      await sleep(LONG_PRESS_MS);
      touch(view, 'End');
    },
    async drag(name: Name, { dx = 0, dy = 0 }) {
      const view = await control(name);
      touch(view, 'Start');
      for (let step = 1; step <= DRAG_STEPS; step++) {
        touch(view, 'Move', (dx * step) / DRAG_STEPS, (dy * step) / DRAG_STEPS);
      }
      touch(view, 'End', dx, dy);
    },
    /** Replaces the field's text. */
    async type(name: Name, text: string) {
      (await field(name)).dispatch('topChange', { text, eventCount: ++editCount });
    },
    /** Selects a range of the field's text. */
    async select(name: Name, start: number, end: number) {
      (await field(name)).dispatch('topSelectionChange', { selection: { start, end } });
    },
    /** Presses the keyboard's action key in the field. */
    async submit(name: Name) {
      const view = await field(name);
      view.dispatch('topSubmitEditing', { text: view.props.text });
    },
  };
}
