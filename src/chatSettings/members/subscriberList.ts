/**
 * A channel's subscribers, loaded page by page. Only one page loads at a time and a reload drops
 * older answers, because either would shift the offsets and double or skip subscribers.
 */
import { createStore, patch } from '#/base/store';
import type { Subscriber } from '#/net/types';

export type ReadPage = (offset: number) => Promise<{ subscribers: Subscriber[]; total: number }>;

interface SubscriberState {
  /** Missing until the first page has arrived. */
  subscribers?: Subscriber[];
  total: number;
  isLoading: boolean;
  hasFailed: boolean;
}

export function createSubscriberList(readPage: ReadPage) {
  const state = createStore<SubscriberState>({ total: 0, isLoading: false, hasFailed: false });
  let latest = 0;

  async function load(earlier: Subscriber[]) {
    const request = ++latest;
    patch(state, { isLoading: true });
    try {
      const page = await readPage(earlier.length);
      if (request !== latest) return;
      const subscribers = [...earlier, ...page.subscribers];
      state.set({ subscribers, total: page.total, isLoading: false, hasFailed: false });
    } catch {
      if (request === latest) patch(state, { isLoading: false, hasFailed: true });
    }
  }

  return {
    state,
    reload: () => load([]),
    async showMore() {
      const { isLoading, subscribers = [] } = state.get();
      if (!isLoading) await load(subscribers);
    },
  };
}
