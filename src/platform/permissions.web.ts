/**
 * The browser's permissions. It prompts only when a device is opened, so `ask` opens one briefly.
 */
import type { Permission, PermissionName, Permissions } from './permissions.types';

/**
 * A browser that doesn't know the queried name throws, which counts as "denied", so `ask` then
 * returns without opening a device.
 */
async function read(name: PermissionName): Promise<Permission> {
  if (name === 'notifications') return 'denied';
  try {
    const { state } = await navigator.permissions.query({
      name: name as globalThis.PermissionName,
    });
    return state === 'prompt' ? 'undetermined' : state;
  } catch {
    return 'denied';
  }
}

async function ask(name: PermissionName): Promise<Permission> {
  const known = await read(name);
  if (known !== 'undetermined') return known;
  try {
    const wanted = name === 'camera' ? { video: true } : { audio: true };
    const stream = await navigator.mediaDevices.getUserMedia(wanted);
    // The stream was opened only for its prompt; unless its tracks stop, the camera or microphone
    // stays in use.
    for (const track of stream.getTracks()) track.stop();
    return 'granted';
  } catch {
    // Reading again tells a refusal from a prompt that was merely closed, which can stay
    // "undetermined".
    return read(name);
  }
}

export const permissions: Permissions = { read, ask };
