/** The call log that the calls tab shows: from the cache at first, then from the server. */
import type { UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import { createStore, patch } from '#/base/store';
import type { CallLogEntry } from '#/net/records';
import type { CallsApi } from '#/net/types';
import { createCallHistoryReader } from './callHistoryReader';
import type { CallLogCache } from './callLogCache';

export interface ShownCallLog {
  /** Null until the cache or the server has answered. */
  rows: CallLogEntry[] | null;
  /** Set while the rows come from the cache. */
  savedAt?: number;
  failed: boolean;
}

export interface CallLogOptions {
  api: CallsApi;
  userId: UserId;
  cache: CallLogCache;
  isVisible(): boolean;
}

export function createCallLog({ api, userId, cache, isVisible }: CallLogOptions) {
  const shown = createStore<ShownCallLog>({ rows: null, failed: false });

  function show(rows: CallLogEntry[]): void {
    patch(shown, { rows, savedAt: undefined });
    cache.save(rows);
  }

  const reader = createCallHistoryReader({
    ...{ api, userId, isVisible, onData: show },
    onFailure(failed) {
      if (failed !== shown.get().failed) patch(shown, { failed });
    },
  });

  async function showCached(): Promise<void> {
    const cached = await cache.read();
    if (cached && !shown.get().rows) patch(shown, cached);
  }

  return {
    shown,
    reader,
    /** Keeps the log up to date until the returned function is called. */
    watch(): Off {
      if (!shown.get().rows) void showCached();
      return reader.start();
    },
    /** Removes one call, or all of them. Rejects when the server didn't, and the rows then stay. */
    async changeCallLog(callId?: string): Promise<void> {
      await (callId ? api.forget(userId, callId) : api.clearHistory(userId));
      reader.invalidate();
      show(callId ? (shown.get().rows ?? []).filter((row) => row.callId !== callId) : []);
    },
  };
}
