/*
 * Runs the push registration, the push client and the tap handling against a fake phone and a
 * stubbed `fetch`. `phone()` builds both sides from plain objects that a test changes midway, such
 * as the server's status or the signed-in user, and it records the requests as strings in the
 * order they were sent. Tests act through `push`, then move the fake clock or let promises run
 * before they compare the requests. The secure store and the app lock outlast a single test: the
 * hook deletes the stored names, and a test that sets the lock has to clear it itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setAppLock } from '#/lock/appLock';
import type { AccountSession } from '#/net/types';
import type { AppState } from '#/platform/appLife.types';
import type {
  Notifications,
  NotificationTap,
  Permission,
  PushToken,
} from '#/platform/notifications.types';
import { secureStore } from '#/platform/secureStore';
import { createNotificationTaps } from './notificationTaps';
import { createPushApi } from './pushApi';
import { createPushRegistration } from './pushRegistration';

beforeEach(() => {
  // `setImmediate` stays real, so a test can await it to let pending promises run while the clock
  // stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  for (const name of ['qm-push-token', 'qm-notif-show', 'qm-push-rotate']) {
    await secureStore.delete(name);
  }
});

/** A phone with push, its server, and what the server was asked. */
function phone() {
  // A truthy `fcm` makes the registration use `deviceToken`. `status` applies to all requests, so
  // 503 already fails the first GET.
  const server = { config: { fcm: true } as unknown, status: 200, retryAfter: '' };
  const device = { permission: 'granted' as Permission, token: 'one', drops: 0, asked: 0 };
  const fails = { drop: false };
  const asked: string[] = [];
  let onToken = (_token: PushToken) => {};
  let onState = (_state: AppState) => {};
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const { method = 'GET', body } = init;
    // The locale is taken out, so that the expected strings don't depend on the language in use.
    const { locale: _, ...sent } = body ? JSON.parse(String(body)) : {};
    asked.push([method, url.split('/').pop(), ...(body ? [JSON.stringify(sent)] : [])].join(' '));
    const headers: HeadersInit = server.retryAfter ? { 'Retry-After': server.retryAfter } : {};
    return Response.json(method === 'GET' ? server.config : {}, { status: server.status, headers });
  });
  const notifications = {
    channel: async () => {},
    permission: async () => device.permission,
    async ask() {
      device.asked += 1;
      return device.permission;
    },
    deviceToken: async () => ({ kind: 'fcm', token: device.token }),
    relayToken: async () => ({ kind: 'expo', token: 'relay' }),
    async dropDeviceToken() {
      // Throws before counting, so `drops` holds completed deletions only.
      if (fails.drop) throw new Error('offline');
      device.drops += 1;
    },
    onToken(listener) {
      onToken = listener;
      return () => {};
    },
  } as Partial<Notifications> as Notifications;
  // `session()` returns this same object each time. Changing `userId` switches the user but keeps
  // the signal, so the current lifetime goes on.
  const session = {
    signal: new AbortController().signal,
    userId: 'u1' as AccountSession['userId'],
  };
  const account = {
    baseUrl: 'http://push.test',
    getAccessToken: async () => 't',
    session: () => session,
  };
  const push = createPushRegistration({
    notifications,
    isPhysical: true,
    appLife: {
      onState(listener: (state: AppState) => void) {
        onState = listener;
        return () => {};
      },
    } as never,
    session: account.session,
    api: createPushApi(account),
  });
  return {
    push,
    server,
    device,
    fails,
    session,
    asked,
    newToken: (token: string) => onToken({ kind: 'fcm', token }),
    foreground: () => onState('active'),
  };
}

const registered = (token: string, flags = {}) =>
  `PUT register ${JSON.stringify({ kind: 'fcm', token, ...flags })}`;
const unregistered = (kind: string, token: string) =>
  `DELETE register ${JSON.stringify({ kind, token })}`;
/**
 * With fake timers, `vi.waitFor` moves the clock on by its interval at each check. One millisecond
 * keeps that far below the retry waits.
 */
const until = (check: () => void) => vi.waitFor(check, { interval: 1 });

test('registers, follows a new token, and drops the old one after it', async () => {
  // This isn't a JSON record, so it is read as a relay token and later unregistered with the kind
  // 'expo'.
  await secureStore.set('qm-push-token', 'older-form');
  const { push, asked, newToken, device } = phone();
  const stop = push.keepPushRegistered();
  await until(() => expect(asked).toHaveLength(3));
  expect(asked).toEqual(['GET config', registered('one'), unregistered('expo', 'older-form')]);
  // The record is written after the DELETE has been answered, so seeing three requests doesn't yet
  // mean that it is stored.
  await vi.waitFor(async () =>
    expect(await secureStore.get('qm-push-token')).toBe('{"kind":"fcm","token":"one"}'),
  );
  // The phone's token is followed only after the save, so the attempt must finish before a new
  // token is sent.
  await new Promise((resolve) => setImmediate(resolve));
  // 'one' equals the stored token and causes no request. 'two' causes a PUT and a DELETE, which
  // makes five in all.
  newToken('one');
  newToken('two');
  await until(() => expect(asked).toHaveLength(5));
  expect(asked.slice(3)).toEqual([registered('two'), unregistered('fcm', 'one')]);
  stop();

  await push.disablePush();
  expect(asked.at(-1)).toBe(unregistered('fcm', 'two'));
  expect(await secureStore.get('qm-push-token')).toBeNull();
  // `disablePush` has already removed the record, so no request is needed here; the phone's token
  // is still deleted.
  await push.leavePush();
  expect(device.drops).toBe(1);
  expect(await secureStore.get('qm-push-rotate')).toBeNull();
});

test('waits longer after each failure, then for the user to come back', async () => {
  const { push, server, asked, foreground } = phone();
  server.status = 503;
  const stop = push.keepPushRegistered();
  const settled = () => new Promise((resolve) => setImmediate(resolve));
  await settled();
  // Each failed attempt sends just the config request. The first try and these five repeats make
  // six requests, and nothing is sent one millisecond before a wait ends.
  for (const waitSeconds of [5, 30, 120, 600, 1800]) {
    const before = asked.length;
    await vi.advanceTimersByTimeAsync(waitSeconds * 1000 - 1);
    expect(asked).toHaveLength(before);
    await vi.advanceTimersByTimeAsync(1);
    await settled();
    expect(asked).toHaveLength(before + 1);
  }
  // The sixth failure stops the timer and sets one more wait of 1,800 s. After 1,799 s a return to
  // the foreground is still too early; one second later it resets the policy and tries again.
  await vi.advanceTimersByTimeAsync(1_799_000);
  foreground();
  expect(asked).toHaveLength(6);
  await vi.advanceTimersByTimeAsync(1_000);
  server.status = 200;
  foreground();
  await until(() => expect(asked.at(-1)).toBe(registered('one')));
  stop();
});

test('notifications show no content while the app lock is enabled', async () => {
  const { push, asked, server } = phone();
  expect(await push.setNotifShow({ sender: true, content: true })).toBe(true);
  expect(asked.at(-1)).toBe(registered('one', { sender: true, content: true }));
  await setAppLock(60);
  expect(await push.refreshPush()).toBe(true);
  expect(asked.at(-1)).toBe(registered('one'));
  await setAppLock(null);

  // The new choice is stored before the server is asked, so a refused update must put the earlier
  // one back.
  server.status = 403;
  expect(await push.setNotifShow({ sender: false, content: false })).toBe(false);
  expect(await push.notifShow()).toEqual({ sender: true, content: true });
});

test('an app lock that is turned on without a connection hides the content later', async () => {
  const { push, asked, server } = phone();
  await push.setNotifShow({ sender: true, content: true });
  const stop = push.keepPushRegistered();
  // Two requests come from `setNotifShow` and two from the registration that is kept up.
  await until(() => expect(asked).toHaveLength(4));
  await setAppLock(60);
  server.status = 503;
  expect(await push.refreshPush()).toBe(false);
  server.status = 200;
  // `refreshPush` resets the failure count, so its failure gets the first wait of 5 s. The repeat
  // reads the lock again and sends no display flags.
  await vi.advanceTimersByTimeAsync(5_000);
  await until(() => expect(asked.at(-1)).toBe(registered('one')));
  stop();
  await setAppLock(null);
});

test('no push at the server, no permission, a token left behind', async () => {
  const { push, server, device, asked } = phone();
  // A 404 means that the server offers no push, which counts as done and not as a failure.
  server.status = 404;
  expect(await push.refreshPush()).toBe(true);
  server.status = 200;
  device.permission = 'undetermined';
  expect(await push.refreshPush()).toBe(false);
  // A refresh never prompts: it passes `mayAsk` as false, so an undecided permission ends as
  // 'denied'.
  expect(device.asked).toBe(0);
  device.permission = 'granted';
  // This mark asks for deletion at once, whoever is signed in, so the token is dropped before the
  // phone registers.
  await secureStore.set('qm-push-rotate', '1');
  expect(await push.refreshPush()).toBe(true);
  expect([device.drops, asked.at(-1)]).toEqual([1, registered('one')]);
});

test('nobody is registered with the token of a sign-in that has ended', async () => {
  const { push, session, device, fails, asked } = phone();
  await push.refreshPush();
  await push.retryLeftToken();
  // The stored sign-in can't be read.
  session.userId = undefined;
  await push.retryLeftToken();
  expect(device.drops).toBe(0);

  fails.drop = true;
  session.userId = null;
  await push.retryLeftToken();
  // The deletion stays due even for 'u1', who had registered the token, because that sign-in has
  // ended in between.
  for (const userId of ['u2', 'u1']) {
    session.userId = userId;
    expect(await push.refreshPush()).toBe(false);
    // `resetPolicy` leaves the current wait alone, so without this step the next refresh would
    // return false without trying the deletion.
    await vi.advanceTimersByTimeAsync(60_000);
  }
  expect(asked.filter((request) => request.startsWith('PUT'))).toHaveLength(1);

  Object.assign(device, { token: 'two' });
  fails.drop = false;
  expect(await push.refreshPush()).toBe(true);
  expect([device.drops, asked.at(-1)]).toEqual([1, registered('two')]);
  await push.retryLeftToken();
  expect(device.drops).toBe(1);
  // Another user's sign-in took its place, and the app was closed before it could notice.
  session.userId = 'u2';
  await push.retryLeftToken();
  expect(device.drops).toBe(2);
});

test('taps reach the shell, the one that started the app first', async () => {
  let tapNow = (_tap: NotificationTap) => {};
  const shown: boolean[] = [];
  const taps = createNotificationTaps({
    showWhileOpen: (decide) => shown.push(decide({ kind: 'task' }), decide({ type: 'message' })),
    launchTap: async () => ({ id: 'a', data: { type: 'message', conversationId: 'c1' } }),
    forgetLaunchTap: async () => {},
    onTap(listener) {
      tapNow = listener;
      return () => {};
    },
  } as Partial<Notifications> as Notifications);
  expect(shown).toEqual([true, false]);
  const seen: unknown[] = [];
  const stop = taps.onPushTap(
    (tap) => seen.push(tap.conversationId ?? tap.callId),
    () => seen.push('settled'),
  );
  // Lets the launch tap be read first; 'settled' must come after it and before any later tap.
  await new Promise((resolve) => setImmediate(resolve));
  tapNow({ id: 'b', data: { type: 'call', callId: 'k1' } });
  tapNow({ id: 'c', data: { type: 'advert' } });
  stop();
  // The fake's unsubscribe function does nothing, so this tap still reaches the handler, which has
  // to ignore it by itself after `stop`.
  tapNow({ id: 'd', data: { type: 'message', conversationId: 'c2' } });
  expect(seen).toEqual(['c1', 'settled', 'k1']);
});
