/** The picture-in-picture window of a video call. Null where there is none. */
export interface FloatingWindow {
  /** Whether the app shrinks into the window when the user leaves it. */
  setPipEnabled(on: boolean): void;
  isInPip(): boolean;
  /** Absent where the app can't close the window by itself. */
  leavePip?(): void;
}
