/*
 * Tests server addresses, list edits and the whole path of adding, switching to, removing and
 * purging a server. The address and list tests call the functions directly, with a stubbed fetch
 * for the probe. The later ones use the real modules, and the switching test talks to a service
 * that runs in this process over TLS. A restart is played by start(), which loads the modules
 * again while the storage stays, so what one start saves is what the next one finds.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { emptyServerList } from '#/base/serverList';
import { createService } from '#server/handler';
import { type Listening, listen } from '#server/node';
import { localCertificate } from '#test/localCertificate';
import { addServerError, inviteElsewhere, normalizeServerUrl, probeServer } from './serverAddress';
import { addServer, removeServer, selectServer } from './serverEdits';

/**
 * One service for the whole file; its request log shows what the purge sent.
 */
const office = createService();
let listening: Listening;

beforeAll(async () => {
  // Makes Node accept the local certificate, which the probe would otherwise report as
  // unreachable.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  listening = await listen(office, { tls: localCertificate });
});
afterAll(async () => {
  office.close();
  await listening.close();
  vi.unstubAllEnvs();
});
// A stubbed fetch left in place would keep the later tests from reaching the real service.
afterEach(() => {
  vi.unstubAllGlobals();
});

test('what people type becomes one address, or a reason why not', () => {
  // The second column holds the address or the error code. "/HEALTHZ" stays because only the
  // lower-case path is cut off, and "/a/../b" passes the pattern but fails the check for dot
  // segments.
  const cases: [typed: string, result: string][] = [
    [' Chat.Example.org/ ', 'https://chat.example.org'],
    ['HTTPS://chat.example.org:443/healthz', 'https://chat.example.org'],
    ['chat.example.org:08443/Team/', 'https://chat.example.org:8443/Team'],
    ['chat.example.org/HEALTHZ', 'https://chat.example.org/HEALTHZ'],
    ['http://chat.example.org', 'insecure'],
    ['  ', 'empty'],
    ['https://', 'invalid'],
    ['ftp://chat.example.org', 'invalid'],
    ['my_chat.example.org', 'invalid'],
    ['me@chat.example.org', 'invalid'],
    ['chat.example.org/?a', 'invalid'],
    ['chat.example.org/a/../b', 'invalid'],
    ['chat.example.org/a//b', 'invalid'],
    ['chat.example.org:0', 'invalid'],
    ['chat.example.org:65536', 'invalid'],
  ];
  for (const [typed, result] of cases) {
    const { value, error } = normalizeServerUrl(typed);
    expect(value ?? error, typed).toBe(result);
  }
});

test('whether a server of this system answers', async () => {
  const health = { status: 'ok', version: '1', checks: { database: 'ok' } };
  // The "<html>" body is sent as a JSON string, so it parses and is then refused for its shape.
  const cases: [body: unknown, status: number, result: string][] = [
    [health, 500, 'ok'],
    [{ error: { code: 'maintenance' } }, 503, 'ok'],
    [{ error: { code: 'busy' } }, 503, 'not_quelmor'],
    ['<html>', 200, 'not_quelmor'],
  ];
  for (const [body, status, result] of cases) {
    vi.stubGlobal('fetch', async () => Response.json(body, { status }));
    expect(await probeServer('https://a.example')).toBe(result);
  }
  // A response built in code has an empty `url`, and the property is read-only, so it must be
  // defined on the object to look like a redirect.
  const moved = Object.defineProperty(Response.json(health), 'url', {
    value: 'https://b.example/healthz',
  });
  vi.stubGlobal('fetch', async () => moved);
  expect(await probeServer('https://a.example')).toBe('redirected');
  // Never answers and rejects only on abort, so the timeout of 1 ms ends the probe.
  vi.stubGlobal('fetch', (_url: string, { signal }: { signal: AbortSignal }) => {
    return new Promise((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
  });
  expect(await probeServer('https://a.example', 1)).toBe('unreachable');
});

test('the list of servers', () => {
  const home = 'https://home.example';
  let list = emptyServerList();
  expect(addServerError(list, 'HTTPS://HOME.example//', home)).toBe('builtin');
  // Ten servers fill the list. Their blank names are replaced by the host and path, and their ids
  // run from "server00" to "server90".
  for (let n = 0; n < 10; n++) {
    const added = addServer(
      list,
      { name: '  ', url: `https://a.example/${n}` },
      home,
      `server${n}0`,
    );
    list = added.value?.list ?? list;
  }
  expect(list.servers[3]?.name).toBe('a.example/3');
  // The list is full by now, yet the known address is still reported as a duplicate.
  expect(addServerError(list, 'https://a.example/3', home)).toBe('duplicate');
  expect(addServerError(list, 'https://b.example', home)).toBe('full');

  // Compares identity: an edit with an unknown id returns the very same object.
  expect(selectServer(list, 'unknown1')).toBe(list);
  const active = selectServer(list, 'server30');
  expect(removeServer(active, 'unknown1')).toBe(active);
  // Removing the active server makes the built-in one active, whose id is the empty string. Nine
  // left also proves that all ten were added.
  const removed = removeServer(active, 'server30');
  expect([removed.activeId, removed.servers.length, removed.removed[0]?.id]).toEqual([
    '',
    9,
    'server30',
  ]);
});

test('pasted invite links of other servers', () => {
  const at = (text: string, current: string, onlyKnown: boolean) =>
    inviteElsewhere(text, current, ['https://known.example'], onlyKnown);
  const home = 'https://home.example';
  expect(at('Join us: https://other.example/#/join/abc', home, true)).toBeUndefined();
  expect(at('Join us: https://other.example/#/join/abc', home, false)).toBe('other.example');
  expect(at('https://known.example/#/join/abc/', home, true)).toBe('known.example');
  expect(at('https://HOME.example/#/join/abc', home, false)).toBeUndefined();
  // Text after the link means that it is not recognised.
  expect(at('https://other.example/#/join/abc and more', home, false)).toBeUndefined();
});

/** Loads the modules afresh, as after a restart, keeping the device's storage. */
async function start() {
  // State such as the call flag, the running purge and the active server's scope lives in the
  // modules, so only fresh copies behave like a restarted app.
  vi.resetModules();
  const { preloadPlatform } = await import('#/platform/preload');
  await preloadPlatform();
  const { appLife } = await import('#/platform/appLife');
  // The reload is only recorded; the test itself calls start() where the app would restart.
  const reload = vi.spyOn(appLife, 'reload').mockImplementation(() => {});
  return {
    reload,
    ...(await import('#/base/serverList')),
    ...(await import('./serverSwitch')),
    ...(await import('./serverPurge')),
    ...(await import('./serverMarks')),
    ...(await import('#/net/clients')),
    ...(await import('#/platform/secureStore')),
    ...(await import('#/store/openLocalStore')),
    ...(await import('#/platform/sql')),
    ...(await import('#/lock/appLock')),
  };
}

test('to a second server and back, leaving nothing behind', async () => {
  const home = await start();
  // Nothing listens on port 1, so the probe fails and no server is saved.
  expect(await home.addPhoneServer('Office', 'localhost:1')).toBe('unreachable');
  // The server answers this time, but the user has given up, so the result is undefined and the
  // list stays empty.
  expect(
    await home.addPhoneServer('Office', `localhost:${listening.port}`, () => true),
  ).toBeUndefined();
  expect(home.readServers().servers).toEqual([]);
  const added = await home.addPhoneServer('Office', `LOCALHOST:${listening.port}/`);
  // The result is the new entry, or an error code when adding failed.
  if (typeof added !== 'object') throw new Error(added);
  home.setInCall(true);
  expect(await home.switchPhoneServer(added.id)).toBe('call');
  home.setInCall(false);
  await home.switchPhoneServer(added.id);
  expect(home.reload).toHaveBeenCalledWith('server changed');

  const away = await start();
  // The address was typed in capitals with a slash at the end, and was saved normalized.
  expect([away.SWITCHED_SERVER, away.API_URL]).toEqual([
    true,
    `https://localhost:${listening.port}`,
  ]);
  await away.auth.requestOtp('ani@example.org');
  const { id } = await away.auth.verify('ani@example.org', '123456');
  expect(await away.chatApi.list()).toEqual([]);
  expect(away.hasAnySession()).toBe(true);
  // Removing the active server only marks it and reloads; its data is left to the purge after the
  // restart.
  await away.removePhoneServer(added.id);
  expect(away.reload).toHaveBeenCalledWith('server removed');

  const back = await start();
  expect([back.SCOPE, back.readServers().removed.length]).toEqual(['', 1]);
  // Creates a database for the removed server, so that the purge has one to delete.
  await back.openLocalStore(id, added.id).setMeta('a', 'b');
  expect(await back.sql.names()).toHaveLength(1);
  await back.purgeRemovedServers();
  expect(back.readServers()).toMatchObject({ servers: [], removed: [] });
  for (const name of ['qm-session', 'qm-device']) {
    expect(await back.secureStore.get(back.scopedName(name, added.id))).toBeNull();
  }
  expect(await back.sql.names()).toEqual([]);
  expect(back.hasAnySession()).toBe(false);
  const log = (await office.control('/log')) as { method: string; path: string }[];
  // The device's keys are deleted before the logout because that request needs the sign-in. No
  // push token was stored, so no request to unregister one comes between.
  expect(log.slice(-2).map(({ method, path }) => `${method} ${path}`)).toEqual([
    'DELETE /v1/keys/device',
    'POST /v1/auth/logout',
  ]);
});

test('a server removed while another is being purged is purged as well', async () => {
  const home = await start();
  const [first, second] = ['abcdefgh', 'ijklmnop'].map((id) => ({
    id,
    name: id,
    url: 'https://localhost:1',
  }));
  if (!first || !second) throw new Error('two servers');
  await home.writeServers({ servers: [second], activeId: '', removed: [first] });
  // Not awaited, so the second server is removed while this purge runs. That call joins the same
  // run, which reads the list anew after each server and so finds the second one.
  const running = home.purgeRemovedServers();
  await home.removePhoneServer(second.id);
  await running;
  expect(home.readServers()).toEqual(home.emptyServerList());
});

test('a server that is purged while the app is locked does not open the app', async () => {
  const home = await start();
  const removed = [{ id: 'abcdefgh', name: 'A', url: 'https://localhost:1' }];
  await home.writeServers({ servers: [], activeId: '', removed });
  await home.setAppLock(60);
  await home.initAppLock();
  const running = home.purgeRemovedServers();
  // The entry leaves the list before the purge waits for the unlock, so this point is reached
  // while the app is still locked.
  await vi.waitFor(() => expect(home.readServers().removed).toEqual([]));
  // Gives the purge a turn to go on, so that a lock forgotten too early would show in the next
  // check.
  await new Promise((resolve) => setTimeout(resolve));
  expect(home.isAppLocked()).toBe(true);
  // Unlocking lets the purge finish. No server has a session then, so the app lock is forgotten
  // too.
  home.openApp();
  await running;
  expect(home.lockSeconds()).toBeNull();
});

test('an invite link is handled on one server only', async () => {
  const link = 'quelmor://join/abc';
  const home = await start();
  expect(home.freshLink(link)).toBe(link);
  expect(home.freshLink('quelmor://other')).toBe('quelmor://other');
  // freshLink doesn't wait for its mark to be written, so the test must before it restarts.
  await vi.waitFor(() => expect(home.secureStore.getSync('qm-first-link')).toContain(link));
  const id = 'abcdefgh';
  const servers = [{ id, name: 'A', url: 'https://a.example' }];
  await home.writeServers({ servers, activeId: id, removed: [] });
  const away = await start();
  // The mark names the built-in server and another one is active now, so the link counts as
  // handled. A different link is still offered.
  expect(away.freshLink(link)).toBeNull();
  expect(away.freshLink('quelmor://join/new')).toBe('quelmor://join/new');
  await away.writeServers(away.emptyServerList());
});
