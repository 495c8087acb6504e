/** What a file in `native/` uses to replace the native half of a package. */
import type { View } from './view';

export const WINDOW = { width: 360, height: 740, scale: 3, fontScale: 1 };
export const INSETS = { top: 24, right: 0, bottom: 48, left: 0 };

/** The phone, as native code sees it while one app process runs. */
export interface Host {
  /** A temporary folder with `files/` and `cache/`, which survives a restart. */
  storage: string;
  /** Aborted when the process is killed. */
  ended: AbortSignal;
  /** Sends a request to the local server. */
  fetch(request: Request): Promise<Response>;
  /** Calls back into the app asynchronously, unless the process has ended by then. */
  later(callback: () => void, delayMs?: number): void;
  /** Sends an event of an Expo module. */
  emit(module: string, event: string, payload?: unknown): void;
  /** Sends an event of a React Native module (`NativeEventEmitter`, `DeviceEventEmitter`). */
  emitDeviceEvent(event: string, payload?: unknown): void;
  /** Calls a JavaScript module that is open to native code, such as `AppRegistry`. */
  callJs(module: string, method: string, ...values: unknown[]): void;
  setGlobal(name: string, value: unknown): void;
}

export interface NativeView {
  onMount?(view: View): void;
  onCommand?(view: View, command: string, values: unknown[]): void;
}

/**
 * Modules by their native names. A method that is left out resolves to undefined, so `{}` is
 * enough for a module whose answers don't matter.
 */
export interface NativeParts {
  /** Found by `requireNativeModule`. */
  expo?: Record<string, object>;
  /** Found by `TurboModuleRegistry` and `NativeModules`. */
  reactNative?: Record<string, object>;
  /** Only views that must react need an entry; any other view simply renders. */
  views?: Record<string, NativeView>;
}

export interface StandIn<State = unknown> {
  /** Runs once per phone. The state survives restarts; journeys get it from `phone.native(…)`. */
  state?(): State | Promise<State>;
  /** Runs at every start of the app's process. */
  install(host: Host, state: State): NativeParts;
}

export const standIn = <State = undefined>(definition: StandIn<State>) => definition;

/** The `getConstants` method of a React Native module. */
export const constants = (values: object) => ({ getConstants: () => values });

/** A permission in the form that all Expo modules report. */
export const expoPermission = (status: 'granted' | 'denied' | 'undetermined') => ({
  status,
  granted: status === 'granted',
  canAskAgain: status !== 'denied',
  expires: 'never',
});

type Listener = (...values: unknown[]) => void;

/** The base class of Expo's native modules and shared objects (players, responses, tasks). */
export class SharedObject {
  #listeners = new Map<string, Set<Listener>>();

  addListener(event: string, listener: Listener) {
    this.#listeners.set(event, (this.#listeners.get(event) ?? new Set()).add(listener));
    return { remove: () => this.removeListener(event, listener) };
  }
  removeListener(event: string, listener: Listener) {
    this.#listeners.get(event)?.delete(listener);
  }
  removeAllListeners(event: string) {
    this.#listeners.delete(event);
  }
  listenerCount(event: string) {
    return this.#listeners.get(event)?.size ?? 0;
  }
  emit(event: string, ...values: unknown[]) {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...values);
  }
  release() {}
}
