/**
 * Whether the call screen covers the app. Overlays of the rest of the app hide meanwhile; those
 * inside a `CallLayer` (the call's own sheets, and dialogs) stay.
 */
import { createContext, useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';

export const CallLayer = createContext(false);

let covering = false;
const { subscribe, notify } = createListeners();

export function setCallCovering(next: boolean): void {
  if (next === covering) return;
  covering = next;
  notify();
}

const isCovering = () => covering;

export const useCallCovering = (): boolean =>
  useSyncExternalStore(subscribe, isCovering, isCovering);
