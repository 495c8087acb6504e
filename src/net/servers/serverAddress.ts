/**
 * Normalises a typed server address, checks whether it may be added, and probes whether a Quelmor
 * server answers there.
 */

import { asRecord } from '#/base/json';
import { MAX_SERVERS, type ServerList } from '#/base/serverList';
import { withoutEndSlash } from '#/base/withoutEndSlash';
import { t } from '#/i18n/t';
import { http } from '#/platform/http';

/**
 * The codes up to "insecure" come from normalizing, the next three from addServerError, and the
 * next three from the probe. "save" and "call" come from the switching code. A new code needs a
 * text, because serverErrorText builds its key from the code.
 */
export type ServerErrorCode =
  | 'empty'
  | 'invalid'
  | 'insecure'
  | 'builtin'
  | 'duplicate'
  | 'full'
  | 'unreachable'
  | 'redirected'
  | 'not_quelmor'
  | 'save'
  | 'call';

/**
 * Exactly one of the two fields is set, so testing `error` is enough for TypeScript to know that
 * `value` is there.
 */
export type Checked<T> =
  { value: T; error?: undefined } | { value?: undefined; error: ServerErrorCode };
export type ProbeResult = 'ok' | 'unreachable' | 'redirected' | 'not_quelmor';

const PROBE_MS = 10_000;
/**
 * The two slashes are required, so that "localhost:1" is read as a host and port and not as a
 * scheme.
 */
const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i;
const LABEL = '[a-z0-9](?:[a-z0-9-]*[a-z0-9])?';
/**
 * Leaves no place for a user name, query or fragment, and each path segment needs a character, so
 * "/a//b" fails. It knows only lower-case hosts, so the host is lowered before the match.
 */
const ADDRESS = new RegExp(
  `^(https?)://(${LABEL}(?:\\.${LABEL})*)(?::(\\d{1,5}))?((?:/[A-Za-z0-9._~-]+)*)$`,
);

/**
 * For comparison only: it lowers the path too, so "/Team" and "/team" count as the same server.
 */
const comparable = (url: string) => withoutEndSlash(url).toLowerCase();

export const serverHost = (url: string): string => withoutEndSlash(url.replace(/^https?:\/\//, ''));

export function serverErrorText(code: ServerErrorCode): string {
  if (code === 'not_quelmor') return t('shared.server.err.notQuelmor');
  if (code === 'full') return t('shared.server.err.full', { n: MAX_SERVERS });
  return t(`shared.server.err.${code}`);
}

export function normalizeServerUrl(typed: string): Checked<string> {
  const text = typed.trim();
  if (!text) return { error: 'empty' };
  const whole = SCHEME.test(text) ? text : `https://${text}`;
  // A pasted health address means its server. The probe appends "/healthz" itself and would
  // otherwise ask for it twice.
  const bare = withoutEndSlash(withoutEndSlash(whole).replace(/\/healthz$/, ''));
  const [, scheme = '', host = '', rest = ''] = /^([^/]+:\/\/)([^/]+)(.*)$/.exec(bare) ?? [];
  const match = ADDRESS.exec(scheme.toLowerCase() + host.toLowerCase() + rest);
  if (!match) return { error: 'invalid' };

  const [, protocol, name, portText, path = ''] = match;
  // The conversion also drops leading zeros: "08443" becomes 8443.
  const port = portText === undefined ? 443 : Number(portText);
  // The pattern lets dots through, but fetch would resolve such segments and ask at a different
  // path.
  const climbs = path.split('/').some((segment) => segment === '.' || segment === '..');
  if (port < 1 || port > 65_535 || climbs) return { error: 'invalid' };
  if (protocol === 'http') return { error: 'insecure' };
  return { value: `https://${name}${port === 443 ? '' : `:${port}`}${path}` };
}

export function addServerError(
  list: ServerList,
  url: string,
  builtInUrl: string,
): ServerErrorCode | undefined {
  // The order decides the message: an address that is already listed is a duplicate even when the
  // list is full.
  if (comparable(url) === comparable(builtInUrl)) return 'builtin';
  if (list.servers.some((server) => comparable(server.url) === comparable(url))) return 'duplicate';
  return list.servers.length >= MAX_SERVERS ? 'full' : undefined;
}

/**
 * The shape of the answer decides, not the status: a health report with status 500 still shows the
 * right kind of server.
 */
function verdict(status: number, answer: unknown): ProbeResult {
  const body = asRecord(answer);
  const texts = [body.status, body.version, asRecord(body.checks).database];
  if (texts.every((text) => typeof text === 'string')) return 'ok';
  // A server in maintenance is still a valid server.
  return status === 503 && asRecord(body.error).code === 'maintenance' ? 'ok' : 'not_quelmor';
}

export async function probeServer(url: string, timeoutMs = PROBE_MS): Promise<ProbeResult> {
  const asked = `${url}/healthz`;
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeoutMs);
  try {
    const response = await http.fetch(asked, {
      credentials: 'omit',
      cache: 'no-store',
      signal: controller.signal,
    });
    // After a redirect, `url` holds the final address. It is empty for a response built in code,
    // which skips the check.
    if (response.url && response.url.toLowerCase() !== asked.toLowerCase()) return 'redirected';
    // A body that isn't JSON is a result too: some other kind of server answered.
    return verdict(response.status, await response.json().catch(() => undefined));
  } catch {
    return 'unreachable';
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The checks that need no network come first, so only an address that could be added is probed.
 */
export async function checkNewServer(
  list: ServerList,
  typed: string,
  builtInUrl: string,
): Promise<Checked<string>> {
  const address = normalizeServerUrl(typed);
  if (address.error) return address;
  const error = addServerError(list, address.value, builtInUrl);
  if (error) return { error };
  const probed = await probeServer(address.value);
  return probed === 'ok' ? address : { error: probed };
}

/**
 * The host of a pasted invite link, if it belongs to a server other than the current one. With
 * `onlyKnown`, hosts that are not in the server list are ignored.
 */
export function inviteElsewhere(
  pasted: string,
  currentUrl: string,
  knownUrls: string[],
  onlyKnown: boolean,
): string | undefined {
  const link = /(https?:\/\/\S+?)\/?#\/join\/[A-Za-z0-9_-]+\/?$/.exec(pasted.trim())?.[1];
  if (!link || comparable(link) === comparable(currentUrl)) return undefined;
  const isKnown = knownUrls.some((url) => comparable(url) === comparable(link));
  return isKnown || !onlyKnown ? serverHost(link) : undefined;
}
