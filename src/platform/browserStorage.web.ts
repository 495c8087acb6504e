/**
 * The app's IndexedDB database for everything but SQL files. The changes of one call are atomic.
 */
export type StoreName = 'keys' | 'secrets' | 'fileIndex' | 'fileBytes';

export interface Change {
  store: StoreName;
  key: string;
  /** Undefined deletes the entry. */
  value: unknown;
}

const DATABASE = 'quelmor';
const STORES: StoreName[] = ['keys', 'secrets', 'fileIndex', 'fileBytes'];

/**
 * Shared by all calls: those that come while the database is still opening wait for the same
 * promise.
 */
let opening: Promise<IDBDatabase> | null = null;

const resultOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function open(): Promise<IDBDatabase> {
  opening ??= (() => {
    const request = indexedDB.open(DATABASE, 1);
    // Runs only where the database doesn't exist yet in this version. A name added to `STORES`
    // without a higher version would get no store in browsers that already have the database.
    request.onupgradeneeded = () => {
      for (const store of STORES) request.result.createObjectStore(store);
    };
    return resultOf(request);
  })().catch((error) => {
    // Forgets the failure, so that the next call tries again instead of getting the same
    // rejection.
    opening = null;
    throw error;
  });
  return opening;
}

export async function readEntry(store: StoreName, key: string): Promise<unknown> {
  const database = await open();
  return resultOf(database.transaction(store).objectStore(store).get(key));
}

export async function readEntries(store: StoreName): Promise<Map<string, unknown>> {
  const table = (await open()).transaction(store).objectStore(store);
  // Both requests belong to one transaction, so no write comes between them. Both answer in key
  // order, which lets the position pair each key with its value.
  const [keys, values] = await Promise.all([
    resultOf(table.getAllKeys()),
    resultOf(table.getAll()),
  ]);
  return new Map(keys.map((key, at) => [String(key), values[at]]));
}

export async function change(changes: Change[]): Promise<void> {
  if (changes.length === 0) return;
  const database = await open();
  const stores = [...new Set(changes.map(({ store }) => store))];
  // Strict durability asks the browser to report completion only after the data has been flushed
  // to disk.
  const transaction = database.transaction(stores, 'readwrite', { durability: 'strict' });
  // Waits for the transaction, not for its requests, because a commit can still fail after every
  // request has succeeded.
  const done = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
  // Nothing is awaited in this loop, since a transaction without pending requests commits by
  // itself. Changes run in the given order, so the last one for a key wins.
  for (const { store, key, value } of changes) {
    const table = transaction.objectStore(store);
    if (value === undefined) table.delete(key);
    else table.put(value, key);
  }
  await done;
}
