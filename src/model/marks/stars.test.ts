/*
 * Follows stars from the stored list, through the handle that toggles them, to the messages they
 * point at. An in-memory store stands in for the device, so tests can seed broken or full lists,
 * make a read fail and count the writes.
 */
import { expect, test, vi } from 'vitest';
import type { ChatRow, KeptMessage, MessageRow } from '#/model/records';
import { resolveStars } from './resolveStars';
import { canStar, createStars, MAX_STARS, type Star } from './stars';
import { createStarsHandle } from './starsHandle';

const star = (id: string, chatId = 'c1'): Star => ({ chatId, id, seq: 1, at: '2025-01-01' });

/**
 * `writes` exposes needless saves, and `stored` holds the raw text, where null means that no list
 * is kept.
 */
function memoryMeta(stored: string | null = null) {
  return {
    stored,
    writes: 0,
    async getMeta() {
      return this.stored;
    },
    async setMeta(_key: string, text: string | null) {
      this.writes++;
      this.stored = text;
    },
  };
}

test('concurrent changes to stars are all kept, newest first', async () => {
  const meta = memoryMeta();
  const stars = createStars(meta);
  // All four calls start before any finishes, so each must see the result of the one before. The
  // second a replaces the first and moves to the front.
  await Promise.all(['a', 'b', 'c', 'a'].map((id) => stars.add(star(id))));
  expect((await stars.list()).map(({ id }) => id)).toEqual(['a', 'c', 'b']);
  const { writes } = meta;
  // A star is identified by chat and message together, so a under another chat matches nothing and
  // no write follows.
  await stars.remove([
    ['c2', 'a'],
    ['c1', 'x'],
  ]);
  expect(meta.writes).toBe(writes);
  await stars.removeChat('c1');
  expect(meta.stored).toBeNull();
});

test('a full list drops its oldest star', async () => {
  // Index 0 is the newest star. One more in front makes 501, and the cut removes m499 from the
  // end.
  const full = Array.from({ length: MAX_STARS }, (_, i) => star(`m${i}`));
  const stars = await createStars(memoryMeta(JSON.stringify(full))).add(star('new'));
  expect([stars.length, stars[0]?.id, stars.at(-1)?.id]).toEqual([MAX_STARS, 'new', 'm498']);
});

test.each(['{', 'null', '{"length":1}', '[null,1,{"chatId":"c1","id":"a","seq":"1","at":""}]'])(
  'the broken record %s reads as no stars',
  async (stored) => {
    expect(await createStars(memoryMeta(stored)).list()).toEqual([]);
  },
);

test('a failing store rejects only that change and never clears the list', async () => {
  const meta = memoryMeta(JSON.stringify([star('a')]));
  const stars = createStars(meta);
  // The rejection must reach the caller of that one addition. Had the failed read counted as an
  // empty list, the next addition would return one star instead of two.
  vi.spyOn(meta, 'getMeta').mockRejectedValueOnce(new Error('closed'));
  await expect(stars.add(star('b'))).rejects.toThrow('closed');
  expect(await stars.add(star('c'))).toHaveLength(2);
});

test('without metadata stars last as long as the app runs', async () => {
  // With neither metadata method the list is held in the store's own memory, and so is readable
  // again through the same instance only.
  const stars = createStars({});
  await stars.add(star('a'));
  expect(await stars.list()).toHaveLength(1);
});

const chat = (messages: MessageRow[] = []) =>
  ({ id: 'c1', type: 'group', live: true, messages }) as unknown as ChatRow;

const row = (more: Partial<MessageRow> = {}) =>
  ({ id: 'a', kind: 'text', seq: 4, ...more }) as MessageRow;

test('only messages that the server accepted can be starred, but any star can be removed', () => {
  expect(canStar(chat(), row())).toBe(true);
  // Each variant breaks a single requirement, so a check that went missing would show up on its
  // own.
  for (const no of [{ status: 'sending' }, { seq: undefined }, { deleted: true }, { op: true }]) {
    expect(canStar(chat(), row(no as Partial<MessageRow>))).toBe(false);
  }
  expect(canStar({ ...chat(), type: 'space' }, row())).toBe(false);

  const store = createStars(memoryMeta());
  const receive = vi.fn();
  const handle = createStarsHandle(store, [star('a')], receive);
  // The chat is no longer live, which blocks a new star for b but not the removal of the star on
  // a. Removing an empty list does not notify at all.
  const dead = { ...chat(), live: undefined };
  handle.toggle(dead, row({ id: 'b' }));
  handle.remove([]);
  expect(receive).not.toHaveBeenCalled();
  handle.toggle(dead, row());
  expect(receive).toHaveBeenCalledTimes(1);
});

test('stars find their messages in the chat, else on the device', async () => {
  const kept = {
    id: 'b',
    kind: 'text',
    body: 'kept',
    seq: 1,
    createdAt: '2025-01-01',
  } as KeptMessage;
  const store = {
    list: vi.fn(async (_chat: string, _limit: number, _before: number) => [kept]),
  };
  // The five stars cover the outcomes in turn: loaded in the chat, found on the device, not found,
  // deleted, and in a chat that no longer exists. The fake store returns b for any request, so c
  // tests that the id is compared.
  const stars = [star('a'), star('b'), star('c'), star('d'), star('x', 'gone chat')];
  const chats = [chat([row(), row({ id: 'd', deleted: true })])];
  const { items, gone } = await resolveStars(stars, chats, store, 'me');
  expect(items.map(({ star: { id }, msg }) => [id, msg?.id])).toEqual([
    ['a', 'a'],
    ['b', 'b'],
    ['c', undefined],
  ]);
  expect(gone).toEqual([star('d')]);
  expect(store.list).toHaveBeenCalledWith('c1', 1, 2);
  // A store error counts as a message that is not on the device, and the star stays listed.
  store.list.mockRejectedValue(new Error('closed'));
  expect((await resolveStars([star('b')], chats, store, 'me')).items).toHaveLength(1);
});
