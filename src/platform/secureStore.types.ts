/**
 * Small secrets that stay on this device. "Absent" (null) and "could not be read" (a rejection)
 * are different answers: callers make a new key only for the first. The empty text is a value.
 */
export interface SecureOptions {
  /** The entry stays on this device and is readable only while it is unlocked. */
  onlyWhileUnlocked?: boolean;
}

export interface SecureStore {
  get(name: string, options?: SecureOptions): Promise<string | null>;
  set(name: string, value: string, options?: SecureOptions): Promise<void>;
  delete(name: string, options?: SecureOptions): Promise<void>;
  /** For the few entries that are needed while modules load; may throw. */
  getSync(name: string): string | null;
}
