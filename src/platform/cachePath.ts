/** Maps a `file:` address to its path in the cache, after resolving escapes and dot segments. */

function segmentsOf(uri: string): string[] | null {
  if (!uri.startsWith('file:/')) return null;
  let decoded: string;
  try {
    decoded = decodeURIComponent(uri.slice('file:'.length));
  } catch {
    // A malformed escape can't be one of our addresses.
    return null;
  }
  const segments: string[] = [];
  for (const segment of decoded.split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '' && segment !== '.') segments.push(segment);
  }
  return segments;
}

/** Null for the cache folder itself and for everything outside it. */
export function cachePath(uri: string, cacheUri: string): string | null {
  const [file, root] = [segmentsOf(uri), segmentsOf(cacheUri)];
  if (!file || !root || file.length <= root.length) return null;
  if (root.some((segment, i) => file[i] !== segment)) return null;
  return ['cache', ...file.slice(root.length)].join('/');
}
