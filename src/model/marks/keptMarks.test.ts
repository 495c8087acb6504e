/*
 * Covers the marks that a user leaves on messages: stars, which voice notes were played, and the
 * playback speed. Fake stores keep their content in plain fields, so a test can seed a damaged or
 * full record and then read exactly what was written back. Stars are followed from the stored list
 * through the handle that toggles them to the messages they point at.
 */
import { expect, test, vi } from 'vitest';
import type { ChatRow, KeptMessage, MessageRow } from '#/model/records';
import { resolveStars } from './resolveStars';
import { canStar, createStars, MAX_STARS, type Star } from './stars';
import { createStarsHandle } from './useStars';
import { createVoicePlayed } from './voicePlayed';
import { nextVoiceSpeed, voiceSpeed } from './voiceSpeed';

const star = (id: string, chatId = 'c1'): Star => ({ chatId, id, seq: 1, at: '2025-01-01' });

/**
 * Counting writes shows whether an unchanged list was left alone, which the stored text alone
 * could not tell. The methods use `this`, so they must be called on the object itself.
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

test('stars change in turn, newest first, and none is lost', async () => {
  const meta = memoryMeta();
  const stars = createStars(meta);
  // The four additions start together. If their reads and writes interleaved, some stars would be
  // overwritten; in turn they give a, then b a, then c b a, and adding a again moves it to the
  // front.
  await Promise.all(['a', 'b', 'c', 'a'].map((id) => stars.add(star(id))));
  expect((await stars.list()).map(({ id }) => id)).toEqual(['a', 'c', 'b']);
  const { writes } = meta;
  // Neither pair matches: the first has the right message id in the wrong chat. An unchanged list
  // must cause no write.
  await stars.remove([
    ['c2', 'a'],
    ['c1', 'x'],
  ]);
  expect(meta.writes).toBe(writes);
  // Removing the last star stores null instead of an empty array.
  await stars.removeChat('c1');
  expect(meta.stored).toBeNull();
});

test('a full list drops its oldest star', async () => {
  // The list runs from m0, the newest, to m499. The new star goes in front and the cut to 500
  // drops m499, leaving m498 last.
  const full = Array.from({ length: MAX_STARS }, (_, i) => star(`m${i}`));
  const stars = await createStars(memoryMeta(JSON.stringify(full))).add(star('new'));
  expect([stars.length, stars[0]?.id, stars.at(-1)?.id]).toEqual([MAX_STARS, 'new', 'm498']);
});

// The last record parses as a list, but its `seq` is a string, so that entry is dropped along with
// the null and the number.
test.each(['{', 'null', '{"length":1}', '[null,1,{"chatId":"c1","id":"a","seq":"1","at":""}]'])(
  'the broken record %s reads as no stars',
  async (stored) => {
    expect(await createStars(memoryMeta(stored)).list()).toEqual([]);
  },
);

test('a store that fails refuses that change only, and never wipes the list', async () => {
  const meta = memoryMeta(JSON.stringify([star('a')]));
  const stars = createStars(meta);
  // Only the first read fails. The later addition still finds the old star and returns two, which
  // shows that the failure neither blocked the queue nor was taken for an empty list.
  vi.spyOn(meta, 'getMeta').mockRejectedValueOnce(new Error('closed'));
  await expect(stars.add(star('b'))).rejects.toThrow('closed');
  expect(await stars.add(star('c'))).toHaveLength(2);
});

test('without metadata stars last as long as the app runs', async () => {
  const stars = createStars({});
  await stars.add(star('a'));
  expect(await stars.list()).toHaveLength(1);
});

const chat = (messages: MessageRow[] = []) =>
  ({ id: 'c1', type: 'group', live: true, messages }) as unknown as ChatRow;
const row = (more: Partial<MessageRow> = {}) =>
  ({ id: 'a', kind: 'text', seq: 4, ...more }) as MessageRow;

// Each case spoils one condition of an otherwise valid message. In the chat that is no longer
// live, toggling the unstarred b does nothing, while toggling a removes its star. `receive` is
// expected right after the call, without waiting for the store.
test('only what the server has taken can be starred, yet any star can be removed', () => {
  expect(canStar(chat(), row())).toBe(true);
  for (const no of [{ status: 'sending' }, { seq: undefined }, { deleted: true }, { op: true }]) {
    expect(canStar(chat(), row(no as Partial<MessageRow>))).toBe(false);
  }
  expect(canStar({ ...chat(), type: 'space' }, row())).toBe(false);

  const store = createStars(memoryMeta());
  const receive = vi.fn();
  const handle = createStarsHandle(store, [star('a')], receive);
  const dead = { ...chat(), live: undefined };
  handle.toggle(dead, row({ id: 'b' }));
  handle.remove([]);
  expect(receive).not.toHaveBeenCalled();
  handle.toggle(dead, row());
  expect(receive).toHaveBeenCalledTimes(1);
  expect(createStarsHandle(undefined, [], receive).available).toBe(false);
});

// Star a is loaded in the chat and b comes from the store. For c the store returns b, so the ids
// differ and the item stays without a message. d is deleted and goes to `gone`, and x is left out
// of both lists because its chat is unknown.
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
  const stars = [star('a'), star('b'), star('c'), star('d'), star('x', 'gone chat')];
  const chats = [chat([row(), row({ id: 'd', deleted: true })])];
  const { items, gone } = await resolveStars(stars, chats, store, 'me');
  expect(items.map(({ star: { id }, msg }) => [id, msg?.id])).toEqual([
    ['a', 'a'],
    ['b', 'b'],
    ['c', undefined],
  ]);
  expect(gone).toEqual([star('d')]);
  // Sequence number 1 is looked up as one message before 2. A failing store afterwards still
  // leaves the item in the list, only without its message.
  expect(store.list).toHaveBeenCalledWith('c1', 1, 2);
  store.list.mockRejectedValue(new Error('closed'));
  expect((await resolveStars([star('b')], chats, store, 'me')).items).toHaveLength(1);
});

/**
 * Collects every written text in order, so a test can check both the latest record and that
 * nothing was written.
 */
function playedStore(stored: string | null = null) {
  const texts: string[] = [];
  const write = (text: string) => void texts.push(text);
  return { texts, read: async () => stored, write };
}
const note = (id: string, at: number) => row({ id, at, kind: 'audio', from: 'u1' });

// Nothing is unplayed until `init` has run. An unreadable record starts afresh at 1000, and only
// notes strictly later than that count. Marking a twice and marking the older b bring a single
// notification, since only the first mark changes anything.
test('notes from before the first start count as played', async () => {
  const marks = createVoicePlayed();
  expect(marks.isUnplayed(note('a', 2000))).toBe(false);
  const store = playedStore('broken');
  await marks.init(store, 1000);
  expect(store.texts).toEqual(['{"since":1000,"played":[]}']);
  expect([999, 1000, 1001].map((at) => marks.isUnplayed(note('a', at)))).toEqual([
    false,
    false,
    true,
  ]);
  expect(marks.isUnplayed({ ...note('a', 2000), from: 'me' })).toBe(false);
  const changed = vi.fn();
  marks.subscribe(changed);
  marks.mark(note('a', 2000));
  marks.mark(note('a', 2000));
  marks.mark(note('b', 500));
  expect(changed).toHaveBeenCalledTimes(1);
  expect(store.texts.at(-1)).toBe('{"since":1000,"played":[{"id":"a","at":2000}]}');
});

test('a full record forgets its oldest notes without their dots coming back', async () => {
  // The times fall from 1000 to 501. The new note pushes out n499, the oldest, and `since` rises
  // from 100 to its time, 501, so n499 still counts as played without being listed. The entry with
  // a numeric id is ignored.
  const played = Array.from({ length: 500 }, (_, i) => ({ id: `n${i}`, at: 1000 - i }));
  const store = playedStore(JSON.stringify({ since: 100, played: [...played, { id: 1 }] }));
  const marks = createVoicePlayed();
  await marks.init(store);
  expect(store.texts).toEqual([]);
  marks.mark(note('new', 2000));
  const saved = JSON.parse(store.texts[0]!);
  expect([saved.since, saved.played.length]).toEqual([501, 500]);
  expect(marks.isUnplayed(note('n499', 501))).toBe(false);
});

// The speed is shared state of its module, so these steps rely on it starting at 1.
test('the speed goes round', () => {
  const speeds = [1, 2, 3, 4].map(() => {
    nextVoiceSpeed();
    return voiceSpeed();
  });
  expect(speeds).toEqual([1.5, 2, 1, 1.5]);
});
