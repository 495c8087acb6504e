/** Runtime permissions of the phone. */
// biome-ignore lint/correctness/useReactNativePlatformComponents: the phones are Androids
import { PermissionsAndroid, type Permission as SystemPermission } from 'react-native';
import { notifications } from './notifications';
import { permissionRequest } from './permissionRequest';
import type { Permission, PermissionName, Permissions } from './permissions.types';

/**
 * Notifications are excluded because `read` and `ask` send them to `notifications`. The type makes
 * the compiler demand an entry here for every other name.
 */
const SYSTEM_NAMES: Record<Exclude<PermissionName, 'notifications'>, SystemPermission> = {
  microphone: PermissionsAndroid.PERMISSIONS.RECORD_AUDIO,
  camera: PermissionsAndroid.PERMISSIONS.CAMERA,
};

/** A permission that can't be read or requested counts as denied. */
const orDenied = (answer: Promise<Permission> | undefined) =>
  (answer ?? Promise.resolve<Permission>('denied')).catch((): Permission => 'denied');

/**
 * The check answers only yes or no, so a permanent refusal also reads as "undetermined" here. Only
 * `askSystem` can tell the two apart.
 */
async function readSystem(name: SystemPermission): Promise<Permission> {
  return (await PermissionsAndroid.check(name)) ? 'granted' : 'undetermined';
}

async function askSystem(name: SystemPermission): Promise<Permission> {
  const answer = await permissionRequest(() => PermissionsAndroid.request(name));
  if (answer === 'granted') return 'granted';
  // A plain refusal may be followed by another question, so it becomes "undetermined"; only
  // "never_ask_again" is final.
  return answer === 'never_ask_again' ? 'denied' : 'undetermined';
}

export const permissions: Permissions = {
  // Where `notifications` is null, `?.` gives undefined, which `orDenied` turns into "denied".
  read: (name) =>
    orDenied(
      name === 'notifications' ? notifications?.permission() : readSystem(SYSTEM_NAMES[name]),
    ),
  ask: (name) =>
    orDenied(name === 'notifications' ? notifications?.ask() : askSystem(SYSTEM_NAMES[name])),
};
