/**
 * Changes of server. Every client is built for the active server while the app starts, so a switch
 * is a rewritten list and a restart; before it, the old server's notifications are stopped.
 */
import {
  BUILT_IN,
  DEFAULT_API_URL,
  readServers,
  type ServerEntry,
  type ServerList,
  writeServers,
} from '#/base/serverList';
import { push } from '#/net/clients';
import { within } from '#/net/http/within';
import { appLife } from '#/platform/appLife';
import { notifications } from '#/platform/notifications';
import { checkNewServer, type ServerErrorCode } from './serverAddress';
import { addServer, removeServer, selectServer } from './serverEdits';
import { inCall } from './serverMarks';
import { purgeRemovedServers } from './serverPurge';

const PUSH_MS = 8_000;
const STEP_MS = 2_000;

/** Saves the list, and resolves to whether that worked. */
const isSaved = (list: ServerList) =>
  writeServers(list).then(
    () => true,
    () => false,
  );

async function cancelScheduled() {
  for (const { id } of (await notifications?.scheduled()) ?? []) await notifications?.cancel(id);
}

/** Stops notifications from the server that is being left. */
async function leave() {
  await within(push.leavePush, PUSH_MS);
  if (!notifications) return;
  await within(cancelScheduled, STEP_MS);
  await within(notifications.dismissAll, STEP_MS);
  await within(notifications.forgetLaunchTap, STEP_MS);
}

/** Does nothing if the user cancelled while the server was being probed. */
export async function addPhoneServer(
  name: string,
  typed: string,
  hasGivenUp = () => false,
): Promise<ServerEntry | ServerErrorCode | undefined> {
  const address = await checkNewServer(readServers(), typed, DEFAULT_API_URL);
  if (hasGivenUp()) return undefined;
  if (address.error) return address.error;
  const added = addServer(readServers(), { name, url: address.value }, DEFAULT_API_URL);
  if (added.error) return added.error;
  return (await isSaved(added.value.list)) ? added.value.server : 'save';
}

/** Restarts the app; returns only when it can't. */
export async function switchPhoneServer(id: string): Promise<ServerErrorCode | undefined> {
  if (inCall()) return 'call';
  // Check that the list can be written before anything is torn down.
  if (!(await isSaved(readServers()))) return 'save';
  await leave();
  if (!(await isSaved({ ...selectServer(readServers(), id), switched: true }))) return 'save';
  appLife.reload('server changed');
  return undefined;
}

export async function removePhoneServer(id: string): Promise<ServerErrorCode | undefined> {
  const isActive = id !== BUILT_IN && readServers().activeId === id;
  if (isActive) {
    if (inCall()) return 'call';
    if (!(await isSaved(readServers()))) return 'save';
    await leave();
  }
  const list = removeServer(readServers(), id);
  if (!(await isSaved(isActive ? { ...list, switched: true } : list))) return 'save';
  if (isActive) appLife.reload('server removed');
  else await purgeRemovedServers();
  return undefined;
}

/** Switches back to the built-in server, for when the app fails to render with an added one. */
export async function escapeToBuiltIn(): Promise<void> {
  // This is the user's last resort, so a failed clean-up must not stop it.
  await leave().catch(() => {});
  await writeServers({ ...selectServer(readServers(), BUILT_IN), switched: true });
  appLife.reload('back to the built-in server');
}
