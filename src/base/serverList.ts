/**
 * Which servers this device knows, and which of them this process talks to. The active server is
 * fixed while modules load: a change rewrites the list and restarts the whole app. Everything kept
 * per server carries the server's id in its name, so that two servers never read each other's data.
 */

import { device } from '#/platform/device';
import { files } from '#/platform/files';
import { isRecord, parseJson, parseRecord } from './json';
import { createSerial } from './serial';

export interface ServerEntry {
  /** 8 to 32 of a-z and 0-9. */
  id: string;
  name: string;
  /** https, without a trailing slash; every request is this followed by a path. */
  url: string;
}

export interface ServerList {
  servers: ServerEntry[];
  /** Id of the active added server, or `BUILT_IN`. */
  activeId: string;
  /** Removed by the user; their data still waits on this device to be deleted. */
  removed: ServerEntry[];
  /** Set when the user switches servers, and cleared at the next start. */
  switched?: true;
}

/** The id of the server that the app was built for. It is never an entry of the list. */
export const BUILT_IN = '';
export const MAX_SERVERS = 10;
export const SERVER_NAME_MAX = 40;

const LIST_FILE = 'servers.json';
const TEMPORARY_FILE = 'servers.json.tmp';

export const emptyServerList = (): ServerList => ({
  servers: [],
  activeId: BUILT_IN,
  removed: [],
});

function isServerEntry(value: unknown): value is ServerEntry {
  if (!isRecord(value)) return false;
  const { id, name, url } = value;
  return (
    typeof id === 'string' &&
    /^[a-z0-9]{8,32}$/.test(id) &&
    typeof name === 'string' &&
    typeof url === 'string' &&
    /^https?:\/\/\S+$/.test(url)
  );
}

const entriesOf = (value: unknown) =>
  (Array.isArray(value) ? value : [])
    .filter(isServerEntry)
    .map(({ id, name, url }): ServerEntry => ({ id, name, url }));

export function parseServerList(text: string | undefined): ServerList {
  const stored = parseRecord(text);
  if (!stored) return emptyServerList();
  const servers = entriesOf(stored.servers).slice(0, MAX_SERVERS);
  const isListed = (id: unknown) => servers.some((server) => server.id === id);
  return {
    servers,
    activeId: isListed(stored.activeId) ? (stored.activeId as string) : BUILT_IN,
    removed: entriesOf(stored.removed).filter((server) => !isListed(server.id)),
    ...(stored.switched === true && { switched: true as const }),
  };
}

/** The file's text, or undefined when it is missing, unreadable or not JSON. */
function readIntact(name: string): string | undefined {
  try {
    const text = files.readTextSync('documents', name);
    return text && parseJson(text) !== undefined ? text : undefined;
  } catch {
    return undefined;
  }
}

/** Reads the file every time, so the result is never stale. */
export const readServers = (): ServerList =>
  parseServerList(readIntact(LIST_FILE) ?? readIntact(TEMPORARY_FILE));

const inTurn = createSerial();

/** The write is atomic: an app killed half-way still finds the complete previous list. */
export const writeServers = (list: ServerList): Promise<void> =>
  inTurn(async () => {
    await files.writeText('documents', TEMPORARY_FILE, JSON.stringify(list));
    await files.move('documents', TEMPORARY_FILE, LIST_FILE);
  });

export const activeServer = (list: ServerList): ServerEntry | undefined =>
  list.servers.find((server) => server.id === list.activeId);

const atStart = readServers();

export const DEFAULT_API_URL: string = device.build.apiUrl;
/** Empty by default; screens then show the text for the default server. */
export const SERVER_NAME: string = device.build.serverName.trim().slice(0, SERVER_NAME_MAX);

/** The active added server; none for the built-in one. */
export const SERVER: ServerEntry | undefined = activeServer(atStart);
export const SCOPE: string = SERVER?.id ?? BUILT_IN;
export const API_URL: string = SERVER?.url ?? DEFAULT_API_URL;
/**
 * True when this start follows a server switch, before which the launch link was already handled.
 */
export const SWITCHED_SERVER: boolean = atStart.switched === true;

if (SWITCHED_SERVER) {
  const { switched: _, ...list } = atStart;
  // If this fails, the next start only ignores its launch link once more and retries the write.
  writeServers(list).catch(() => {});
}

/** Adds the server's id to a storage name. The built-in server uses the plain names. */
export const scopedName = (name: string, serverId: string): string =>
  serverId === BUILT_IN ? name : `${name}.s-${serverId}`;

export const scoped = (name: string): string => scopedName(name, SCOPE);

/** Makes a user or chat id safe for a secure store key, which allows only a few characters. */
export const secureNamePart = (id: string): string => id.replace(/[^A-Za-z0-9._-]/g, '_');
