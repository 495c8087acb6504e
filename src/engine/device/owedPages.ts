/** Fetches the messages of a chat that this device has not pulled yet. */
import { ApiError, isTransient } from '#/base/errors';
import { backoff, sleep } from '#/base/retry';
import type { KeptMessage } from '#/model/records';

const PULL_PAGE = 100;
const PAGE_TRIES = 4;

interface Owed {
  /** The server wants the whole history to be pulled again. */
  refetch: boolean;
  fetched: number;
  clearedThrough: number;
}

type ReadPage = (before: number) => Promise<KeptMessage[]>;

/** Retries a page after a network failure, so that the pages already read are not wasted. */
async function readWithRetries(page: ReadPage, before: number): Promise<KeptMessage[]> {
  for (let tries = 1; ; tries++) {
    try {
      return await page(before);
    } catch (error) {
      const isLost = isTransient(error) && !(error instanceof ApiError);
      if (!isLost || tries === PAGE_TRIES) throw error;
      await sleep(backoff(tries - 1));
    }
  }
}

export async function fetchOwed(
  page: ReadPage,
  { refetch, fetched, clearedThrough }: Owed,
  size = PULL_PAGE,
): Promise<KeptMessage[]> {
  const bound = refetch ? clearedThrough : Math.max(clearedThrough, fetched);
  const pulled: KeptMessage[] = [];
  for (let before = 0; ; ) {
    const messages = await (before === 0 ? page(0) : readWithRetries(page, before));
    const oldest = messages[0];
    if (!oldest) return pulled;
    pulled.push(...messages);
    if (messages.length < size || oldest.seq <= bound + 1) return pulled;
    before = oldest.seq;
  }
}
