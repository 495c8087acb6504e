/**
 * Reports sign-ins from devices that this phone has not seen before. The first check only records
 * them.
 */
import type { UserId } from '#/base/ids';
import { scoped, secureNamePart } from '#/base/serverList';
import { auth } from '#/net/clients';
import type { DeviceSession } from '#/net/types';
import { secureStore } from '#/platform/secureStore';

/** One setting for all servers and users. */
const SETTING = 'qm-login-alert';

// Alerts stay on when the setting can't be read or saved, which is the safe side.
export const loginAlertOn = async (): Promise<boolean> =>
  (await secureStore.get(SETTING).catch(() => null)) !== '0';

/** A failed write keeps the earlier choice, which the switch shows at its next read. */
export const setLoginAlert = (isOn: boolean): Promise<void> =>
  secureStore.set(SETTING, isOn ? '1' : '0').catch(() => {});

export function newSignIns(
  sessions: DeviceSession[],
  seen: string[] | undefined,
): { fresh: DeviceSession[]; seen: string[] } {
  return {
    fresh: seen ? sessions.filter(({ id, current }) => !current && !seen.includes(id)) : [],
    seen: sessions.map(({ id }) => id),
  };
}

async function readSeen(name: string): Promise<string[] | undefined> {
  try {
    const ids: unknown = JSON.parse((await secureStore.get(name)) ?? 'null');
    return Array.isArray(ids) ? ids : undefined;
  } catch {
    return undefined;
  }
}

/** Fails when the sessions can't be fetched. */
export async function freshSignIns(userId: UserId): Promise<DeviceSession[]> {
  const name = scoped(`qm-seen-devices-${secureNamePart(userId)}`);
  const { fresh, seen } = newSignIns(await auth.sessions(), await readSeen(name));
  // Save even while alerts are off, so that enabling them doesn't report old sign-ins. If saving
  // fails, the same sign-ins are reported again, which is the safe side.
  await secureStore.set(name, JSON.stringify(seen)).catch(() => {});
  return (await loginAlertOn()) ? fresh : [];
}
