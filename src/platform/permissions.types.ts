/** What the user lets the app do. Neither operation fails: what cannot be had is "denied". */
import type { Permission } from './notifications.types';

export type { Permission };
export type PermissionName = 'microphone' | 'camera' | 'notifications';

export interface Permissions {
  /** Reads without asking. "undetermined": not granted, but it may be asked for. */
  read(name: PermissionName): Promise<Permission>;
  /** Shows the system's question unless it was answered for good. */
  ask(name: PermissionName): Promise<Permission>;
}
