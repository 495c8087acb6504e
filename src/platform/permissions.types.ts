/** Runtime permissions. Neither call rejects: a failure counts as "denied". */
import type { Permission } from './notifications.types';

export type { Permission };
export type PermissionName = 'microphone' | 'camera' | 'notifications';

export interface Permissions {
  /** Reads without asking. "undetermined": not granted, but it may be asked for. */
  read(name: PermissionName): Promise<Permission>;
  /** Shows the system's prompt, unless the user has answered it permanently. */
  ask(name: PermissionName): Promise<Permission>;
}
