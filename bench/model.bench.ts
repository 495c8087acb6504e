/*
 * Checks that rebuilding the rows of a chat from its previous rows costs no more than building
 * them all anew. `rowsRatio` builds the rows, rebuilds them after one edit and throws unless the
 * edited message alone got a new row. Then it times 40 passes of each kind, with and without the
 * previous rows.
 */
import { messageRows } from '#/model/messages/messageRows';
import { registerPeople } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import { type Bench, ratioOf } from './measure';

const MESSAGES = 500;
/**
 * No message replies to this one, since the targets end in 4, as when m9 replies to m4. The edit
 * therefore concerns a single row.
 */
const CHANGED = 250;
/** One pass is too short to be measured alone. */
const PASSES = 40;

const people = Array.from({ length: 20 }, (_, i) => ({ userId: `u${i}`, name: `Person ${i}` }));

const messages = Array.from(
  { length: MESSAGES },
  (_, i): MessageRow => ({
    id: `m${i}`,
    from: `u${(i >> 2) % people.length}`,
    kind: 'text',
    text: `Message ${i}`,
    day: `May ${1 + Math.floor(i / 50)}`,
    time: '09:00',
    seq: i + 1,
    replyTo: i % 10 === 9 ? `m${i - 5}` : undefined,
    reactions: i % 7 === 0 ? { '👍': ['me', 'u1'] } : undefined,
  }),
);

/** Rows are rebuilt on every receipt and reaction, and only the changed row may be a new object. */
async function rowsRatio() {
  registerPeople(people, 'me');
  const rows = messageRows(messages);
  const changed = messages.with(CHANGED, { ...messages[CHANGED]!, edited: true });
  const again = messageRows(changed, rows);
  const fresh = again.flatMap((row, i) => (row === rows[i] ? [] : row.m.id));
  if (fresh.join() !== `m${CHANGED}`) throw new Error(`new rows: ${fresh}`);
  const repeat = async (pass: () => unknown) => {
    for (let i = 0; i < PASSES; i++) pass();
  };
  return ratioOf(
    () => repeat(() => messageRows(changed, rows)),
    () => repeat(() => messageRows(messages)),
  );
}

export const benches: Bench[] = [
  { name: 'rows of 500 messages after one changed, against all new', limit: 1, ratio: rowsRatio },
];
