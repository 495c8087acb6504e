/** Pure edits of the server list. Each returns a new list, which the caller saves. */
import { BUILT_IN, SERVER_NAME_MAX, type ServerEntry, type ServerList } from '#/base/serverList';
import { addServerError, type Checked, serverHost } from './serverAddress';

const ID_LENGTH = 16;

/**
 * The time in base 36 takes eight characters, and up to eight random ones follow, so ids made in
 * the same millisecond still differ in practice.
 */
export function newServerId(): string {
  const random = Math.random().toString(36).slice(2, 10);
  return (Date.now().toString(36) + random).slice(-ID_LENGTH);
}

/**
 * Stores the url as given, so the caller normalizes it first. The list is checked again here
 * because it may have changed during the probe.
 */
export function addServer(
  list: ServerList,
  { name, url }: { name: string; url: string },
  builtInUrl: string,
  id = newServerId(),
): Checked<{ list: ServerList; server: ServerEntry }> {
  const error = addServerError(list, url, builtInUrl);
  if (error) return { error };
  const shown = name.trim() || serverHost(url);
  const server = { id, name: shown.slice(0, SERVER_NAME_MAX), url };
  return { value: { list: { ...list, servers: [...list.servers, server] }, server } };
}

/** Its data stays on the phone until it is purged. */
export function removeServer(list: ServerList, id: string): ServerList {
  // The entry moves to `removed`, where the purge finds its id and url. An unknown id returns the
  // same list object.
  const removed = list.servers.find((server) => server.id === id);
  if (!removed) return list;
  return {
    ...list,
    servers: list.servers.filter((server) => server !== removed),
    activeId: list.activeId === id ? BUILT_IN : list.activeId,
    removed: [...list.removed, removed],
  };
}

/**
 * The built-in server is not in `servers`, so its id is accepted separately.
 */
export const selectServer = (list: ServerList, id: string): ServerList =>
  id === BUILT_IN || list.servers.some((server) => server.id === id)
    ? { ...list, activeId: id }
    : list;

export const purgedServer = (list: ServerList, id: string): ServerList => ({
  ...list,
  removed: list.removed.filter((server) => server.id !== id),
});
