/** Searches the stored history of a chat, a page at a time. In one piece, a long one would freeze the screen. */
import type { ChatId } from '#/base/ids';
import { createScreenTurns } from '#/base/screenTurns';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from './types';

const PAGE_ROWS = 200;

export interface SearchRange {
  /** Only messages above this sequence number. */
  since?: number;
  /** Only messages up to this sequence number. */
  upTo?: number;
  /** Stops once it has found this many, the newest first. */
  most?: number;
  /** Throws once the search is no longer wanted. */
  check?(): void;
}

/** Returns what it has found, oldest first. */
export async function findStored(
  store: Pick<LocalStore, 'list'>,
  chatId: ChatId,
  isWanted: (row: KeptMessage) => boolean,
  { since = 0, upTo, most = Number.POSITIVE_INFINITY, check }: SearchRange = {},
): Promise<KeptMessage[]> {
  const giveWay = createScreenTurns();
  const found: KeptMessage[] = [];
  let before = upTo === undefined ? undefined : upTo + 1;
  while (found.length < most && (before === undefined || before > since + 1)) {
    const left = before === undefined ? PAGE_ROWS : before - since - 1;
    const page = await store.list(chatId, Math.min(PAGE_ROWS, left), before);
    check?.();
    if (page.length === 0) break;
    found.push(...page.filter((row) => row.seq > since && isWanted(row)));
    before = page[0]!.seq;
    await giveWay();
    check?.();
  }
  return found.sort((a, b) => a.seq - b.seq);
}
