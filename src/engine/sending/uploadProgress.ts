/** The progress of all running uploads, in whole percent, by message id. */
import { clamp } from '#/base/clamp';
import { createStore, useStorePart } from '#/base/store';

/** Null until the size is known. */
type Percent = number | null;

const uploads = createStore<ReadonlyMap<string, Percent>>(new Map());

function percentOf(sent: number, total: number): Percent {
  if (total <= 0) return null;
  return clamp(Math.floor((sent / total) * 100), 0, 100);
}

/** Undefined if no upload of this message is running. */
const get = (id: string) => uploads.get().get(id);

function set(id: string, percent: Percent | undefined) {
  if (get(id) === percent) return;
  const next = new Map(uploads.get());
  if (percent === undefined) next.delete(id);
  else next.set(id, percent);
  uploads.set(next);
}

export const uploadProgress = {
  get,
  start: (id: string) => set(id, null),
  report(id: string, sent: number, total: number) {
    if (uploads.get().has(id)) set(id, percentOf(sent, total));
  },
  end: (id: string) => set(id, undefined),
  /** Switching servers now would lose an upload. */
  get busy() {
    return uploads.get().size > 0;
  },
  /** Notifies only when the percentage of this upload changes. */
  subscribe(id: string, listener: () => void) {
    let last = get(id);
    return uploads.subscribe(() => {
      if (get(id) === last) return;
      last = get(id);
      listener();
    });
  },
};

export const useUploadProgress = (id: string) => useStorePart(uploads, (all) => all.get(id));
