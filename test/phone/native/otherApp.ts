/**
 * What Android shows in place of the app: a picker, the camera or a question of the system. React
 * Native reports the app as being in the background until it returns.
 */
import type { Host } from '../harness/standIn';

export async function otherApp<Answer>(host: Host, show: () => Answer | Promise<Answer>) {
  const report = async (app_state: 'background' | 'active') => {
    host.emitDeviceEvent('appStateDidChange', { app_state });
    await new Promise<void>((resolve) => host.later(resolve));
  };
  await report('background');
  try {
    return await show();
  } finally {
    await report('active');
  }
}
