/**
 * How far this phone has shown each chat, by sequence number. It runs ahead of what the server
 * counts as read, so that a chat opened twice shows no message as unread again.
 */
export type SeenMarks = Map<string, number>;

let marks: SeenMarks = new Map();

/**
 * A screen keeps the table that it found when it opened: one that outlives its account then writes
 * into a table that nobody reads any more.
 */
export const seenMarks = (): SeenMarks => marks;

export function forgetSeenMarks(): void {
  marks = new Map();
}
