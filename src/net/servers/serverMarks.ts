/**
 * Small facts that must survive a restart: which servers have a session, which call was open, and
 * on which server an invite link was handled. They are read synchronously at start.
 */
import { asRecord } from '#/base/json';
import { BUILT_IN, readServers, SCOPE, scoped, scopedName } from '#/base/serverList';
import { secureStore } from '#/platform/secureStore';

const CALL_MARK = 'qm-call-open';
/** One for all servers. */
const FIRST_LINK = 'qm-first-link';
const JOIN_LINK = 'quelmor://join/';

/** An unreadable entry counts as a session, so that no data is deleted on a guess. */
function hasSession(serverId: string): boolean {
  try {
    return secureStore.getSync(scopedName('qm-session', serverId)) !== null;
  } catch {
    return true;
  }
}

const listedIds = () => [BUILT_IN, ...readServers().servers.map((server) => server.id)];

export const hasAnySession = (): boolean => listedIds().some(hasSession);
/** Whether a server that isn't active has a session. */
export const hasSessionElsewhere = (): boolean =>
  listedIds().some((id) => id !== SCOPE && hasSession(id));

let callOnScreen = false;
export const inCall = (): boolean => callOnScreen;
export function setInCall(isOn: boolean): void {
  callOnScreen = isOn;
}

/** The id of the call that this device was in when the app last stopped. */
export function openCallMark(): string | undefined {
  try {
    return secureStore.getSync(scoped(CALL_MARK)) ?? undefined;
  } catch {
    // An unreadable mark counts as no mark.
    return undefined;
  }
}

export function markOpenCall(callId: string | undefined): void {
  const name = scoped(CALL_MARK);
  const written = callId === undefined ? secureStore.delete(name) : secureStore.set(name, callId);
  // The mark only helps recovery after a crash, and must not disturb the call.
  written.catch(() => {});
}

/** The link that started the app, unless it was handled on another server before a switch. */
export function freshLink(link: string | null): string | null {
  if (!link?.startsWith(JOIN_LINK)) return link;
  try {
    const mark = asRecord(JSON.parse(secureStore.getSync(FIRST_LINK) ?? 'null'));
    if (mark.url === link && mark.server !== SCOPE) return null;
  } catch {
    // An unreadable mark counts as no mark.
  }
  // Without the mark, the link is at worst offered again after a server switch.
  secureStore.set(FIRST_LINK, JSON.stringify({ url: link, server: SCOPE })).catch(() => {});
  return link;
}
