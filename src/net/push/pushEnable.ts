/**
 * Gets a token from the phone and gives it to the server. The new token is registered before the
 * old one is dropped, so that there is always one that works.
 */
import type { Serial } from '#/base/serial';
import { isWaiting } from '#/base/wait';
import { t } from '#/i18n/t';
import { lockSeconds, lockUnread } from '#/lock/appLock';
import type { AccountSession } from '#/net/types';
import type { Notifications, PushToken } from '#/platform/notifications.types';
import { dropLeftToken } from './dropToken';
import { followToken } from './followToken';
import type { PushLifetime } from './pushLifetime';
import { notifShow, registration, tokenDeletion } from './pushMemory';
import { countFailure, resetPolicy } from './pushRetry';

/** "unavailable": not now, perhaps later. "off": the server sends no push. */
export type PushOutcome = 'on' | 'off' | 'denied' | 'unavailable';

export interface PushPhone {
  /** Null on platforms without push, where all of this does nothing. */
  notifications: Notifications | null;
  isPhysical: boolean;
  /** Creates the notification channel for incoming calls; false if that isn't possible. */
  ensureRingChannel?(name: string): Promise<boolean>;
}

/** `onDevice` serialises everything that touches the phone's token or the stored registration. */
export function createPushEnable(
  phone: PushPhone,
  session: () => AccountSession,
  onDevice: Serial,
) {
  let canRing = false;

  const owned = <T>(life: PushLifetime, work: () => Promise<T>): Promise<T> =>
    onDevice(async () => {
      life.check();
      const result = await work();
      life.check();
      return result;
    });

  async function ensureChannels(notifications: Notifications) {
    const messages = t('mob.push.channelMessages');
    await notifications.channel('messages', { name: messages, importance: 'high' });
    const ring = t('mob.push.channelRing');
    // Without the ringing channel, push still works for messages.
    canRing = (await phone.ensureRingChannel?.(ring).catch(() => false)) ?? false;
    await notifications.channel('calls', {
      name: t('mob.push.channelCalls'),
      importance: 'max',
      vibrationPattern: [0, 400, 300, 400],
      sound: 'default',
    });
  }

  /** While the app lock is enabled, notifications must not reveal any content. */
  async function flags() {
    const isHidden = lockSeconds() !== null || lockUnread();
    return { ring: canRing, ...(isHidden ? {} : await notifShow()) };
  }

  const save = (life: PushLifetime, next: PushToken, onlyIfChanged = false): Promise<void> =>
    life.inTurn(async () => {
      const stored = await owned(life, registration.read);
      const isSame = stored?.kind === next.kind && stored.token === next.token;
      if (onlyIfChanged && isSame) return;
      const shown = await flags();
      life.check();
      await life.api.register(next.kind, next.token, shown);
      life.check();
      if (stored && !isSame) {
        // The new token is registered; failing to remove the outdated one must not undo that.
        await life.api.unregister(stored.kind, stored.token).catch(() => {});
        life.check();
      }
      await owned(life, () => registration.write(next));
    });

  async function isAllowed(notifications: Notifications, life: PushLifetime, mayAsk: boolean) {
    let permission = await notifications.permission();
    life.check();
    if (permission === 'undetermined' && mayAsk) permission = await notifications.ask();
    life.check();
    return permission === 'granted';
  }

  async function attempt(life: PushLifetime, mayAsk: boolean): Promise<PushOutcome> {
    const { notifications } = phone;
    life.check();
    if (!notifications || !phone.isPhysical) return 'unavailable';
    const config = await life.api.config();
    life.check();
    if (!config?.fcm && !config?.expo) return 'off';
    await ensureChannels(notifications);
    life.check();
    if (!(await isAllowed(notifications, life, mayAsk))) return 'denied';
    const userId = session().userId!;
    await owned(life, () => dropLeftToken(notifications, userId));
    const isDirect = Boolean(config.fcm);
    const token = await owned(
      life,
      isDirect ? notifications.deviceToken : notifications.relayToken,
    );
    await owned(life, () => tokenDeletion.whenSignedOut(userId));
    await save(life, token);
    life.check();
    resetPolicy(life.policy);
    if (isDirect) followToken(notifications, life, (next) => save(life, next, true));
    return 'on';
  }

  return (life: PushLifetime, mayAsk: boolean): Promise<PushOutcome> => {
    if (life.enabling) return life.enabling;
    const { policy } = life;
    if (policy.stopped || isWaiting(policy.wait)) return Promise.resolve('unavailable');
    life.enabling = attempt(life, mayAsk)
      .catch((error): PushOutcome => {
        if (!life.isStopped()) countFailure(policy, error);
        return 'unavailable';
      })
      .finally(() => {
        life.enabling = undefined;
      });
    return life.enabling;
  };
}
