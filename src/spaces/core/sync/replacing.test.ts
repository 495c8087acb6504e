/** What a member types faster than it can be sent: only the last version has to reach the others. */
import { expect, test } from 'vitest';
import { NetworkError } from '#/base/errors';
import {
  addChecklistItem,
  type BuiltOp,
  deleteEntity,
  editTransaction,
  updateChecklistItem,
  updateNote,
} from '#/spaces/core/ops/builders';
import { deferred } from '#test/deferred';
import { scriptedSpace } from '#test/scriptedSpace';
import { createSpaceOutbox } from './spaceStorage';

/**
 * Checks when a waiting change in a notes space gives its place to a newer one, and when it must
 * stay. The tests hold up one post, send more operations meanwhile, and then look at what reached
 * the server's log. What was on its way, or was picked up by another controller, has to stay. The
 * last tests cover a device that can't save the replacement and a note that is deleted before the
 * text arrives.
 */
const note = updateNote('note-0001', { title: 'Shop' });
const typed = (body: string) => updateNote('note-0001', { body });

function setUp() {
  const space = scriptedSpace('notes', [note]);
  // Operations without a body, such as the note's title, yield an empty array, which `flatMap`
  // drops.
  const bodies = () =>
    space.log.flatMap(({ body }) => (JSON.parse(body).f?.body as string | undefined) ?? []);
  return { ...space, bodies };
}

/** Sends the first operation, and the others while it is on its way. Gives how many were posted. */
async function postsOf(type: 'notes' | 'ledger', [first, ...others]: BuiltOp[]) {
  const { open, upcoming, log } = scriptedSpace(type);
  const space = open();
  // Runs while the first operation is being posted. That one is already marked as sent, so the
  // second is the earliest that could be replaced.
  upcoming.push(() => {
    for (const { op } of others) void space.send(op);
  });
  await space.send(first!.op);
  return log.length;
}

test('the versions of a text that pile up become one operation, and each shows at once', async () => {
  const { open, upcoming, bodies, options } = setUp();
  const space = open();
  await space.refresh();
  const shown: unknown[] = [];
  upcoming.push(() => {
    for (const body of ['Milk', 'Milk, eggs', 'Milk, eggs, tea']) {
      void space.send(typed(body).op);
      const { state, pending } = space.getSnapshot();
      // `M` is on its way and stays, so `Milk` gets an entry of its own. The later versions take
      // over that entry, and the count remains 2.
      shown.push([state.notes.get('note-0001')?.body, pending.length]);
    }
  });
  await space.send(typed('M').op);
  expect(shown).toEqual([
    ['Milk', 2],
    ['Milk, eggs', 2],
    ['Milk, eggs, tea', 2],
  ]);
  expect(bodies()).toEqual(['M', 'Milk, eggs, tea']);
  expect([space.getSnapshot().pending, await options.outbox.list()]).toEqual([[], []]);
});

const line = addChecklistItem('note-0001', 'Milk', 1, 'item-0001');
const both = updateNote('note-0001', { title: 'Shop', body: 'Milk' });
const text = (id: string) => updateChecklistItem(id, { text: 'Milk' });
const amount = (value: number) => editTransaction('txn-0001', { amount: value });

// In the third case the new line stands between the two texts, and only the last waiting operation
// is compared. In the fourth, both operations concern `item-0001`, but a deletion is never
// covered. The amounts would cover one another, but a ledger is exempt.
test.each<[string, 'notes' | 'ledger', BuiltOp[]]>([
  ['sets a field that the next leaves out', 'notes', [note, both, typed('Eggs')]],
  ['is about another line', 'notes', [note, text('item-0001'), text('item-0002')]],
  ["isn't the last", 'notes', [note, typed('Milk'), line, typed('Eggs')]],
  ['deletes', 'notes', [note, deleteEntity('item', 'item-0001'), line]],
  ['belongs to the history of a cash book', 'ledger', [amount(1), amount(2), amount(3)]],
])('an operation that %s stays', async (_, type, ops) => {
  expect(await postsOf(type, ops)).toBe(ops.length);
});

test('a version whose answer was lost stays, because the server may have it', async () => {
  const { open, upcoming, bodies, append } = setUp();
  const space = open();
  upcoming.push(() => {
    // Stored under the id that the sender uses below. If `Eggs` took over that id, the server
    // would treat it as a repeat and the newer text would be lost.
    append(JSON.stringify(typed('Milk').op), 'first');
    throw new NetworkError();
  });
  await space.send(typed('Milk').op, 'first');
  await space.send(typed('Eggs').op);
  expect(bodies()).toEqual(['Milk', 'Eggs']);
});

/** Opens the space with a connection that holds up the first text until `connect` is called. */
async function whileSending() {
  const space = setUp();
  const { transport } = space.options;
  const [posted, connected] = [deferred(), deferred()];
  // Replaces the transport of this one controller, so others opened on the same space can post
  // while it is stuck.
  const sendEntry: typeof transport.sendEntry = async (...entry) => {
    posted.resolve();
    await connected.promise;
    return transport.sendEntry(...entry);
  };
  const screen = space.open({ transport: { ...transport, sendEntry } });
  await screen.refresh();
  const sending = screen.send(typed('M').op);
  // Goes on only when the post of `M` has begun, so that later texts can't replace it.
  await posted.promise;
  const connect = () => {
    connected.resolve();
    return sending;
  };
  return { ...space, screen, connect };
}

test('a version that another controller may send stays', async () => {
  const { open, screen, connect, bodies } = await whileSending();
  void screen.send(typed('Milk').op);
  const job = open();
  // Restoring marks `M` and `Milk` as being sent. `Eggs` therefore gets a new id, although it
  // covers `Milk`.
  await job.restore();
  void screen.send(typed('Eggs').op);
  await job.flush();
  await connect();
  expect(bodies()).toEqual(['M', 'Milk', 'Eggs']);
});

test("an old version that a full device couldn't replace doesn't win after a restart", async () => {
  const { open, screen, connect, bodies, options } = await whileSending();
  const { cache, outbox } = options;
  void screen.send(typed('Milk').op);
  // `Milk` must be on the device before the cache breaks, because the restart has to find the old
  // version.
  await outbox.save();
  cache.isBroken = true;
  void screen.send(typed('Eggs').op);
  await connect();
  screen.dispose();
  cache.isBroken = false;
  // Confirms the premise: the device still holds the old text, although `Eggs` was posted under
  // its id.
  expect(JSON.stringify(cache.json('space-outbox'))).toContain('Milk');
  // A new outbox reads from the cache, whereas the old one still has `Eggs` in memory. The flush
  // then sends `Milk` under the used id, and the server ignores it as a repeat.
  const next = open({ outbox: createSpaceOutbox(cache) });
  await next.flush();
  expect(bodies()).toEqual(['M', 'Eggs']);
  await next.refresh();
  expect(next.getSnapshot().state.notes.get('note-0001')?.body).toBe('Eggs');
});

test('the notice of a lost text shows its last version', async () => {
  const { screen, connect, write } = await whileSending();
  for (const body of ['Milk', 'Eggs']) void screen.send(typed(body).op);
  write(deleteEntity('note', 'note-0001'));
  await connect();
  await screen.refresh();
  const lost = screen.getSnapshot().pending.map(({ body }) => JSON.parse(body).f.body);
  // `M` was on its way and is reported by itself. `Eggs` replaced `Milk` while waiting, so no
  // notice is left for `Milk`.
  expect(lost).toEqual(['M', 'Eggs']);
});
