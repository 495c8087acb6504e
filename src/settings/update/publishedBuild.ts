/** The manifest at the download location, which names the newest build. */
import { withoutEndSlash } from '#/base/withoutEndSlash';
import type { Fetch } from '#/platform/http.types';

export interface PublishedBuild {
  version: string;
  build: number;
  /** Lower-case hexadecimal. */
  sha256: string;
  /** Bytes. */
  size: number;
}

export type CheckResult =
  { state: 'newer'; latest: PublishedBuild } | { state: 'current' } | { state: 'failed' };

/**
 * The timer is cleared only after the body was parsed, so the limit covers the whole answer and
 * not just its headers.
 */
const CHECK_MS = 15_000;
const MAX_BUILD = 2_100_000_000;
const MAX_SIZE = 400 * 1024 * 1024;

const downloads = (base: string) => `${withoutEndSlash(base)}/downloads`;
export const publishedBuildUrl = (base: string) => `${downloads(base)}/android.json`;
/**
 * The address is built from the base and the checked build number alone, so the manifest can't
 * point the download elsewhere.
 */
export const publishedApkUrl = (base: string, build: number) =>
  `${downloads(base)}/quelmor-android-${build}.apk`;

/** The package's name on this phone. */
export const apkFile = ({ build }: PublishedBuild) => `quelmor-${build}.apk`;

const isText = (value: unknown, pattern: RegExp): value is string =>
  typeof value === 'string' && pattern.test(value);
const isCount = (value: unknown, most: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= most;

/**
 * Keeps the four known fields and drops others. Null becomes an empty record, and a bare number or
 * text has none of the fields, so both give undefined instead of throwing.
 */
export function parsePublishedBuild(json: unknown): PublishedBuild | undefined {
  const { version, build, sha256, size } = (json ?? {}) as Record<string, unknown>;
  if (!isText(version, /^[A-Za-z0-9.+-]{1,32}$/) || !isCount(build, MAX_BUILD)) return undefined;
  if (!isText(sha256, /^[0-9a-f]{64}$/i) || !isCount(size, MAX_SIZE)) return undefined;
  // `matches` compares digests with strict equality, so an upper-case one from the manifest would
  // never fit without this.
  return { version, build, sha256: sha256.toLowerCase(), size };
}

export async function checkPublishedBuild(
  fetch: Fetch,
  base: string,
  installedBuild: number,
): Promise<CheckResult> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), CHECK_MS);
  try {
    const response = await fetch(publishedBuildUrl(base), {
      headers: { 'Cache-Control': 'no-cache' },
      signal: controller.signal,
    });
    // The `await` inside the `try` matters: a body that isn't JSON then ends in the `catch` below,
    // and this function doesn't reject.
    const latest = response.ok && parsePublishedBuild(await response.json());
    if (!latest) return { state: 'failed' };
    // An equal or older build counts as current. With build 11 installed, 12 is newer, while 11 or
    // 10 offers nothing.
    return latest.build > installedBuild ? { state: 'newer', latest } : { state: 'current' };
  } catch {
    // No connection, no answer in time, or a body that isn't JSON.
    return { state: 'failed' };
  } finally {
    clearTimeout(timer);
  }
}
