/**
 * The newest sequence number that this phone has shown of each chat. It can be ahead of the
 * server's read mark, and keeps a reopened chat from showing the same messages as unread.
 */
export type SeenMarks = Map<string, number>;

let marks: SeenMarks = new Map();

/**
 * A screen keeps the map that was current when it opened. If it closes after its account has ended,
 * it writes into the discarded map and not into the next account's.
 */
export const seenMarks = (): SeenMarks => marks;

export function forgetSeenMarks(): void {
  marks = new Map();
}
