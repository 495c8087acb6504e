/**
 * What updates remember across restarts: the postponed build and the running system download.
 * Losing either only repeats an offer or a download, so storage failures are ignored.
 */
import type { SecureStore } from '#/platform/secureStore.types';

export interface UpdatePostponement {
  build: number;
  at: number;
}

export interface SavedDownload {
  id: number;
  build: number;
}

export const ASK_AGAIN_AFTER_MS = 24 * 3600_000;

/** Whether an automatic check may open the sheet for this build. */
export function offerOnItsOwn(build: number, later: UpdatePostponement | undefined, now: number) {
  if (!later || build > later.build) return true;
  return now < later.at || now - later.at >= ASK_AGAIN_AFTER_MS;
}

export type UpdateStorage = Pick<SecureStore, 'get' | 'set' | 'delete'>;

const ignoreStorageFailure = () => undefined;

/** An entry that holds a record of numbers. Anything else reads as absent. */
function entry<Value>(storage: UpdateStorage, name: string, fields: (keyof Value)[]) {
  async function parse(): Promise<Value | undefined> {
    const value = JSON.parse((await storage.get(name)) ?? '{}');
    return fields.every((field) => Number.isFinite(value[field])) ? value : undefined;
  }
  return {
    read: () => parse().catch(ignoreStorageFailure),
    write: (value: Value) =>
      void storage.set(name, JSON.stringify(value)).catch(ignoreStorageFailure),
    forget: () => void storage.delete(name).catch(ignoreStorageFailure),
  };
}

export const postponementEntry = (storage: UpdateStorage) =>
  entry<UpdatePostponement>(storage, 'qm-update-later', ['build', 'at']);

export const savedDownloadEntry = (storage: UpdateStorage) =>
  entry<SavedDownload>(storage, 'qm-update-dl', ['id', 'build']);
