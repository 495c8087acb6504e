/** How far each running upload of the app is, by message id. Listeners hear of whole percents. */
import { useCallback, useSyncExternalStore } from 'react';
import { createListeners, type Off } from '#/base/listeners';

interface Progress {
  sent: number;
  total: number;
}

const uploads = new Map<string, Progress>();
const changes = createListeners<[id: string]>();

/** Null before the size is known. */
function percentOf({ sent, total }: Progress): number | null {
  if (total <= 0) return null;
  return Math.min(100, Math.max(0, Math.floor((sent / total) * 100)));
}

/** Nothing when no upload of this message runs. */
function get(id: string): number | null | undefined {
  const progress = uploads.get(id);
  return progress && percentOf(progress);
}

function set(id: string, progress: Progress | undefined) {
  const before = get(id);
  if (progress) uploads.set(id, progress);
  else uploads.delete(id);
  if (get(id) !== before) changes.notify(id);
}

export const uploadProgress = {
  get,
  start: (id: string) => set(id, { sent: 0, total: 0 }),
  report(id: string, sent: number, total: number) {
    if (uploads.has(id)) set(id, { sent, total });
  },
  end: (id: string) => set(id, undefined),
  /** Leaving the server now would lose an upload. */
  get busy() {
    return uploads.size > 0;
  },
  subscribe: (id: string, listener: () => void): Off =>
    changes.subscribe((changed) => {
      if (changed === id) listener();
    }),
};

export function useUploadProgress(id: string): number | null | undefined {
  const subscribe = useCallback((notify: () => void) => uploadProgress.subscribe(id, notify), [id]);
  return useSyncExternalStore(subscribe, () => uploadProgress.get(id));
}
