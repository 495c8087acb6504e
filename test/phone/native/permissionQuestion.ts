/**
 * The system's question for a permission. Android pauses the app behind it, which React Native reports
 * as "background", and answers only after the app has returned.
 */
import type { Host } from '../harness/standIn';

export async function permissionQuestion<Answer>(host: Host, answer: Answer): Promise<Answer> {
  for (const app_state of ['background', 'active']) {
    host.emitDeviceEvent('appStateDidChange', { app_state });
    await new Promise<void>((resolve) => host.later(resolve));
  }
  return answer;
}
