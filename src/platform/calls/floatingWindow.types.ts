/** The picture-in-picture window of a video call. Null where there is none. */
import type { Off } from '#/platform/appLife.types';

export interface FloatingWindow {
  /** Whether the app shrinks into the window when the user leaves it. */
  setPipEnabled(on: boolean): void;
  isPipEnabled(): boolean;
  /** Calls the listener when that ends, which doesn't close an open window. */
  onPipDisabled(listener: () => void): Off;
  isInPip(): boolean;
}
