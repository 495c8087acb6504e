/**
 * Deletes what the phone keeps of servers that the user removed: sign-out there, stores, keys and
 * files. A purge that fails leaves the server marked, and the next start tries again.
 */
import type { UserId } from '#/base/ids';
import {
  readServers,
  type ServerEntry,
  scopedName,
  secureNamePart,
  writeServers,
} from '#/base/serverList';
import { forgetAppLock, whenUnlocked } from '#/lock/appLock';
import { createChatApi } from '#/net/api/chatApi';
import { createAuthClient } from '#/net/auth/authClient';
import { createDeviceId } from '#/net/auth/deviceId';
import { parseSession } from '#/net/auth/tokens';
import { within } from '#/net/http/within';
import { LIBRARY_CACHE } from '#/net/media/mediaCacheStore';
import { ignoreMaintenanceOf } from '#/net/notices/maintenance';
import { createPushApi } from '#/net/push/pushApi';
import { parseRegistration } from '#/net/push/pushMemory';
import { files } from '#/platform/files';
import { secureStore } from '#/platform/secureStore';
import { sql } from '#/platform/sql';
import { chatKeyring } from '#/store/chatKeyring';
import { openLocalStore } from '#/store/openLocalStore';
import { purgedServer } from './serverEdits';
import { hasAnySession } from './serverMarks';

const ENTRIES = [
  'qm-ledger-secure-index',
  'qm-call-open',
  'qm-session',
  'qm-remember',
  'qm-last-user',
  'qm-device',
  'qm-push-token',
  'qm-media-cache-key',
  'qm-announcements-closed',
  'qm.camera.pending',
];

/**
 * Access to one server's secure store entries. Failures are ignored, so that one broken entry
 * doesn't stop the purge of the others.
 */
const entriesOf = (serverId: string) => ({
  read: (name: string) => secureStore.get(scopedName(name, serverId)).catch(() => null),
  delete: (name: string) => secureStore.delete(scopedName(name, serverId)).catch(() => {}),
});

/** Each step has a timeout, so that an unreachable server can't prevent the local purge. */
async function signOutOf({ id, url }: ServerEntry): Promise<string | undefined> {
  const entries = entriesOf(id);
  const text = await entries.read('qm-session');
  if (text === null) return undefined;
  const name = scopedName('qm-session', id);
  const auth = createAuthClient({
    baseUrl: url,
    // Without the remember-me check, which would delete the sign-in before it was used.
    store: {
      get: () => secureStore.get(name),
      set: (session) => secureStore.set(name, session),
      clear: () => secureStore.delete(name),
    },
  });
  const account = { baseUrl: url, getAccessToken: auth.getAccessToken, session: auth.session };
  const deviceId = createDeviceId({ get: () => entries.read('qm-device'), set: async () => {} });
  const heedAgain = ignoreMaintenanceOf(url);
  try {
    await within(createChatApi({ ...account, deviceId }).deleteKeys);
    const registered = parseRegistration(await entries.read('qm-push-token'));
    if (registered) {
      await within(() => createPushApi(account).unregister(registered.kind, registered.token));
    }
    await within(auth.logout);
  } finally {
    heedAgain();
  }
  return parseSession(text)?.user.id;
}

/** Users whose database is still here, also those whose sign-in can't be read. */
async function usersWithStore(serverId: string): Promise<string[]> {
  const start = 'qm-local-';
  const end = `${scopedName('', serverId)}.db`;
  const names = (await sql.names()).filter((name) => name.startsWith(start) && name.endsWith(end));
  return names.map((name) => name.slice(start.length, -end.length));
}

async function wipeUser(userId: UserId, serverId: string) {
  const entries = entriesOf(serverId);
  const store = openLocalStore(userId, serverId);
  // A store that can't be read must still be wiped.
  const chatIds = await store.chatIds().catch(() => []);
  await store.wipe();
  const keyring = chatKeyring(userId, serverId);
  for (const chatId of chatIds) {
    // One key that can't be deleted must not keep the others.
    await keyring.delete(chatId).catch(() => {});
    await entries.delete(`qm-ledger-secure-${secureNamePart(chatId)}`);
  }
  await entries.delete(`qm-seen-devices-${secureNamePart(userId)}`);
}

async function deleteEntries(serverId: string) {
  const entries = entriesOf(serverId);
  try {
    const books: unknown = JSON.parse((await entries.read('qm-ledger-secure-index')) ?? '[]');
    for (const id of Array.isArray(books) ? books : []) {
      await entries.delete(`qm-ledger-secure-${secureNamePart(String(id))}`);
    }
  } catch {
    // An unreadable list counts as empty.
  }
  for (const name of ENTRIES) await entries.delete(name);
}

async function purge(server: ServerEntry) {
  // The local data must be deleted even if the server can't be reached.
  const signedIn = await signOutOf(server).catch(() => undefined);
  const users = new Set(await usersWithStore(server.id));
  if (signedIn) users.add(signedIn);
  for (const userId of users) await wipeUser(userId, server.id);
  await deleteEntries(server.id);
  await files.remove(LIBRARY_CACHE);
  await files.remove(`cache/${scopedName('media-cache', server.id)}`);
  await files.remove(`documents/${scopedName('voice-played', server.id)}.json`);
}

async function purgeAll() {
  const tried = new Set<string>();
  // Read anew each time: the user may remove another one meanwhile.
  const next = () => readServers().removed.find(({ id }) => !tried.has(id));
  for (let server = next(); server; server = next()) {
    tried.add(server.id);
    try {
      await purge(server);
      await writeServers(purgedServer(readServers(), server.id));
    } catch {
      // The server stays marked as removed, and the next start retries the purge.
    }
  }
  if (tried.size === 0) return;
  // Otherwise closing the app could be a way past the PIN, because that ends some sign-ins.
  await whenUnlocked();
  if (!hasAnySession()) await forgetAppLock();
}

let running: Promise<void> | undefined;

export function purgeRemovedServers(): Promise<void> {
  running ??= purgeAll().finally(() => {
    running = undefined;
  });
  return running;
}
