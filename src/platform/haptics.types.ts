/** Haptic feedback, which never fails. Null in the browser. */
export interface Haptics {
  /** For a long press or the start of a drag. */
  impact(): void;
  /** For a changed selection or a crossed threshold. */
  selection(): void;
}
