/** The progress of all running uploads, in whole percent, by message id. */
import { clamp } from '#/base/clamp';
import type { MessageId } from '#/base/ids';
import { createStore, useStorePart } from '#/base/store';

/** Null until the size is known. */
type Percent = number | null;

const uploads = createStore<ReadonlyMap<MessageId, Percent>>(new Map());

function percentOf(sent: number, total: number): Percent {
  if (total <= 0) return null;
  return clamp(Math.floor((sent / total) * 100), 0, 100);
}

/** Undefined if no upload of this message is running. */
const get = (id: MessageId) => uploads.get().get(id);

function set(id: MessageId, percent: Percent | undefined) {
  if (get(id) === percent) return;
  const next = new Map(uploads.get());
  if (percent === undefined) next.delete(id);
  else next.set(id, percent);
  uploads.set(next);
}

export const uploadProgress = {
  get,
  start: (id: MessageId) => set(id, null),
  report(id: MessageId, sent: number, total: number) {
    if (uploads.get().has(id)) set(id, percentOf(sent, total));
  },
  end: (id: MessageId) => set(id, undefined),
  /** Switching servers now would lose an upload. */
  get busy() {
    return uploads.get().size > 0;
  },
  /** Notifies only when the percentage of this upload changes. */
  subscribe(id: MessageId, listener: () => void) {
    let last = get(id);
    return uploads.subscribe(() => {
      if (get(id) === last) return;
      last = get(id);
      listener();
    });
  },
};

export const useUploadProgress = (id: MessageId) => useStorePart(uploads, (all) => all.get(id));
