/**
 * The system's question for a permission. Android pauses the app behind it, which React Native reports
 * as "background", and answers only after the app has returned.
 */
import { expoPermission, type Host } from '../harness/standIn';

type Status = Parameters<typeof expoPermission>[0];

export async function permissionQuestion<Answer>(host: Host, answer: Answer): Promise<Answer> {
  for (const app_state of ['background', 'active']) {
    host.emitDeviceEvent('appStateDidChange', { app_state });
    await new Promise<void>((resolve) => host.later(resolve));
  }
  return answer;
}

/** The request function of an Expo module. The system asks the first time only. */
export function expoRequest(host: Host, status: () => Status) {
  let isAsked = false;
  return async () => {
    if (isAsked) return expoPermission(status());
    isAsked = true;
    return permissionQuestion(host, expoPermission(status()));
  };
}
