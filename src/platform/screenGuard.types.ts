/**
 * Protects the open app from other people: system authentication, and hiding the screen from
 * screenshots and the recent-apps overview.
 */
export interface UserCheck {
  /** A screen lock or biometrics are set up. */
  available(): Promise<boolean>;
  /** Biometrics alone. */
  biometric(): Promise<boolean>;
  /** Shows the system's prompt; true when the user authenticated. */
  ask(question: {
    message: string;
    cancel: string;
    /** Offers the screen lock in place of biometrics, under this name. */
    screenLock?: string;
  }): Promise<boolean>;
  /**
   * Closes the prompt. A prompt may never be answered if the app is left just as it is asked for,
   * and until it is cancelled all others fail.
   */
  cancel(): Promise<void>;
}

export interface ScreenPrivacy {
  hideFromRecents(hidden: boolean): Promise<void>;
  /** No screenshots, recordings or casts. */
  secure(on: boolean): Promise<void>;
}

/** Both are null in the browser. */
export interface ScreenGuard {
  userCheck: UserCheck | null;
  privacy: ScreenPrivacy | null;
}
