/** Small vibrations under the finger. They never fail. Null where the place has none. */
export interface Haptics {
  /** A light knock: something was grasped. */
  impact(): void;
  /** A tick: a choice changed, a threshold was passed. */
  selection(): void;
}
