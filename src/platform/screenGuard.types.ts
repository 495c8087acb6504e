/**
 * What keeps others from the open app: the system's own check of the user, and the hiding of the
 * screen from screenshots and from the overview of recent apps.
 */
export interface UserCheck {
  /** A screen lock or biometrics are set up. */
  available(): Promise<boolean>;
  /** Biometrics alone. */
  biometric(): Promise<boolean>;
  /** Shows the system's question; true when the user passed it. */
  ask(question: {
    message: string;
    cancel: string;
    /** Offers the screen lock in place of biometrics, under this name. */
    screenLock?: string;
  }): Promise<boolean>;
}

export interface ScreenPrivacy {
  hideFromRecents(hidden: boolean): Promise<void>;
  /** No screenshots, recordings or casts. */
  secure(on: boolean): Promise<void>;
}

/** Null where the place has neither. */
export interface ScreenGuard {
  userCheck: UserCheck | null;
  privacy: ScreenPrivacy | null;
}
