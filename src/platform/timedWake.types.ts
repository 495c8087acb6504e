/** Starts the app's code at a set time, even while the app is in the background. */
export interface TimedWake {
  /**
   * Replaces the pending wake. Android wakes an app only by showing a notification, so the texts
   * are for a silent one that is withdrawn at once.
   */
  set(at: number, texts: { title: string; channelName: string }): Promise<void>;
  cancel(): Promise<void>;
  /** Call it while the entry loads. The system keeps the process running for up to a minute. */
  onWake(task: () => Promise<void>): void;
}
