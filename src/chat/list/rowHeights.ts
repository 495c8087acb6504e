/** Works out the place of each row from the heights of the rows, which a move doesn't change. */
import type { MessageId } from '#/base/ids';
import type { BubbleRow } from '#/model/messages/messageRows';

/** A constant, because a running average would move the whole list with every measurement. */
const ESTIMATE = 64;

type Rows = ArrayLike<BubbleRow>;

export function createRowHeights() {
  const heights = new Map<string, number>();
  /** `offsets` has one entry more than `rows`: the end of the last row. */
  let cached: { rows: Rows; offsets: number[] } | undefined;

  function offsetsOf(rows: Rows): number[] {
    if (cached?.rows === rows) return cached.offsets;
    const offsets = [0];
    for (let at = 0; at < rows.length; at++) {
      offsets.push(offsets[at]! + (heights.get(rows[at]!.m.id) ?? ESTIMATE));
    }
    cached = { rows, offsets };
    return offsets;
  }

  return {
    has: (messageId: MessageId) => heights.has(messageId),
    set(messageId: MessageId, height: number) {
      if (heights.get(messageId) !== height) cached = undefined;
      heights.set(messageId, height);
    },
    layoutOf(rows: Rows, index: number) {
      const offsets = offsetsOf(rows);
      const offset = offsets[index]!;
      return { index, offset, length: offsets[index + 1]! - offset };
    },
  };
}
