/**
 * An in-memory LRU cache of decrypted pictures, as addresses that render without another request.
 * It is cleared when the account ends.
 */
import type { RequestScope } from '#/net/http/requestScope';
import type { MediaSource } from '#/net/types';

const MAX_BYTES = 48 * 1024 * 1024;
const MAX_ENTRIES = 512;

/**
 * Two bytes for each UTF-16 unit, so one address of more than 25,165,824 characters exceeds
 * MAX_BYTES.
 */
const weightOf = (uri: string) => 2 * uri.length;

export function createOpenedImages(scope: RequestScope) {
  /** In the order of use. */
  const uris = new Map<string, string>();
  let weight = 0;
  let account: AbortSignal | undefined;

  const clear = () => {
    uris.clear();
    weight = 0;
  };

  const remove = (id: string) => {
    const uri = uris.get(id);
    if (uri === undefined) return;
    uris.delete(id);
    weight -= weightOf(uri);
  };

  // Runs before each read or change, so that addresses of a previous account are dropped first. An
  // aborted account becomes undefined, and then `put` stores nothing.
  function followAccount() {
    const current = scope.capture();
    if (current === account) return;
    account?.removeEventListener('abort', clear);
    clear();
    account = current.aborted ? undefined : current;
    account?.addEventListener('abort', clear, { once: true });
  }

  return {
    clear,
    get(id: string): MediaSource | null {
      followAccount();
      const uri = uris.get(id);
      if (uri === undefined) return null;
      // A Map keeps the order of insertion, so inserting again makes this the latest used.
      uris.delete(id);
      uris.set(id, uri);
      return { uri, headers: {} };
    },
    put(id: string, uri: string): MediaSource {
      followAccount();
      // Takes off the old weight first, or a replaced picture would count twice.
      remove(id);
      if (account && weightOf(uri) <= MAX_BYTES) {
        uris.set(id, uri);
        weight += weightOf(uri);
        // Removes from the least recently used on. The new entry is last and fits alone, so it
        // stays.
        for (const oldest of uris.keys()) {
          if (weight <= MAX_BYTES && uris.size <= MAX_ENTRIES) break;
          remove(oldest);
        }
      }
      return { uri, headers: {} };
    },
    forget(id: string, uri: string) {
      followAccount();
      // An address that has replaced the failed one stays.
      if (uris.get(id) === uri) remove(id);
    },
  };
}
