/**
 * Whether the call screen covers the app. Overlays of the rest of the app hide meanwhile; those
 * inside a `CallLayer` (the call's own sheets, and dialogs) stay.
 */
import { createContext } from 'react';
import { createStore, useStore } from '#/base/store';

export const CallLayer = createContext(false);

const covering = createStore(false);

export const setCallCovering = covering.set;

export const useCallCovering = (): boolean => useStore(covering);
