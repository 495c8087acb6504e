/** Asks for the microphone and camera permissions that a call needs. */
import { permissions } from '#/platform/permissions';

/** Resolves once the user has answered. A call goes on either way, and says what it lacks. */
export async function requestCallPermissions(video: boolean): Promise<void> {
  await permissions.ask('microphone');
  if (video) await permissions.ask('camera');
}
