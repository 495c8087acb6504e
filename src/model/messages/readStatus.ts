/** Who has read a message, from the read marks and the ranges that each person skipped. */
import type { ConversationMember, SeqRange } from '#/model/records';

export const hasSeen = (lastReadSeq: number, unseen: SeqRange[] | undefined, seq: number) =>
  lastReadSeq >= seq && !unseen?.some(([from, to]) => from <= seq && seq <= to);

/**
 * Whether all of these people have seen a message, false without any. Asked once for every row of
 * a chat, so the lowest mark is found beforehand.
 */
export function seenByAll(members: readonly ConversationMember[]): (seq: number) => boolean {
  if (members.length === 0) return () => false;
  const lowest = members.reduce((low, m) => Math.min(low, m.lastReadSeq), Number.POSITIVE_INFINITY);
  const skipped = members.flatMap((member) => member.unseen ?? []);
  return (seq) => hasSeen(lowest, skipped, seq);
}
