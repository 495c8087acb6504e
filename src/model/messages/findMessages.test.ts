/*
 * Runs the search against fake sources to check what is merged, hidden and cut off. The fakes
 * ignore the query, so which hits come back depends only on the merging and filtering rules. The
 * last two tests check directly how the searchable text of a message is built and how a query is
 * matched against it.
 */
import { expect, test, vi } from 'vitest';
import type { KeptMessage } from '#/model/records';
import { findMessages, type SearchSources, type ServerHit } from './findMessages';
import { matchesQuery, searchableText } from './searchableText';

/**
 * The number sets both the sequence number and the time, so a higher one is also newer; the id
 * doubles as the body unless one is given.
 */
const message = (id: string, second: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id,
  conversationId: 'c1',
  senderId: 'u1',
  kind: 'text',
  body: id,
  createdAt: new Date(Date.UTC(2025, 0, 1, 0, 0, second)).toISOString(),
  seq: second,
  ...more,
});
const server =
  (...hits: ServerHit[]) =>
  async () =>
    hits;
const local = (...messages: KeptMessage[]) => ({
  search: async () => messages.map((msg) => ({ chatId: msg.conversationId, msg })),
});
/**
 * These defaults hide nothing: no removed ids, nothing cleared, and a null pin that becomes
 * infinity, so every sequence number passes.
 */
const find = (query: string, sources: Partial<SearchSources>) =>
  findMessages(query, {
    goneHere: async () => new Set(),
    clearedThrough: async () => 0,
    readPin: async () => null,
    ...sources,
  });
const ids = async (sources: Partial<SearchSources>) =>
  (await find('hi', sources)).map(({ id }) => id);

test('short queries search nothing, and others are trimmed', async () => {
  const ask = vi.fn(server());
  // The emoji is one code point but two UTF-16 units, so counting by string length would let this
  // query through.
  await find(' \u{1f600} ', { server: ask });
  expect(ask).not.toHaveBeenCalled();
  const hit = message('m', 5);
  ask.mockResolvedValue([hit]);
  const { conversationId: chatId, id, seq, senderId, createdAt, body: text } = hit;
  const found = await find(' ab ', { server: ask });
  expect(found).toEqual([{ chatId, id, seq, senderId, createdAt, text }]);
  expect(ask).toHaveBeenCalledWith('ab', undefined);
});

// Server hits enter the map first and a local hit never overwrites an id, so b keeps the poll text
// instead of "local".
test('hits from both sources are merged newest first, and a server hit replaces its local duplicate', async () => {
  const poll = '\u0001qm-poll:{"q":"Lunch","o":["a","b"]}';
  const hits = await find('lu', {
    server: server(message('a', 1), message('b', 5, { body: poll })),
    local: local(message('b', 5, { body: 'local' }), message('c', 3)),
  });
  expect(hits.map(({ id, text }) => [id, text])).toEqual([
    ['b', 'Lunch\n\u2022 a\n\u2022 b'],
    ['c', 'c'],
    ['a', 'a'],
  ]);
});

test('a hit reads like its message, whichever source found it', async () => {
  const place = '\u0001qm-loc:{"lat":1,"lng":2,"label":"Home"}';
  const linked = 'see https://a.id\n\u0001qm-lp:{"u":"https://a.id/","t":"T"}';
  const found = [message('a', 2, { body: place }), message('b', 1, { body: linked })];
  // The same messages go through each source alone, because server hits start from the raw body
  // and local ones from their searchable text.
  for (const sources of [{ server: server(...found) }, { local: local(...found) }]) {
    const [first, second] = await find('hi', sources);
    expect(first?.text).toMatch(/^Home\n1\.00000, 2\.00000\nhttps:/);
    expect(second?.text).toBe('see https://a.id');
  }
});

test('server hits that this device must not show are left out', async () => {
  const sources = {
    server: server(message('gone', 1), message('old', 2), message('plain', 9)),
    local: local(message('gone', 1)),
    goneHere: async () => new Set(['gone']),
    readPin: async () => 2,
  };
  // The pin of 2 lets "old" pass at sequence number 2 and drops "plain" at 9. "gone" is filtered
  // out of the server's hits but returns through the local source, whose hits are not filtered.
  expect(await ids(sources)).toEqual(['old', 'gone']);
  // An unreadable pin counts as -1, below any sequence number, so no server hit passes.
  expect(await ids({ ...sources, readPin: async () => Promise.reject(new Error()) })).toEqual([
    'gone',
  ]);
});

test('of what was cleared on this device, only what a backup has restored is found', async () => {
  const sources = {
    server: server(message('cleared', 1), message('restored', 2), message('new', 3)),
    local: local(message('restored', 2)),
    clearedThrough: async () => 2,
  };
  // The server's hits at 1 and 2 are not above the cleared mark of 2; "restored" comes back only
  // because the local store has it.
  expect(await ids(sources)).toEqual(['new', 'restored']);
  const broken = { ...sources, clearedThrough: async () => Promise.reject(new Error()) };
  // A failed read of the mark falls back to 0, which hides nothing, unlike a failed read of the
  // pin.
  expect(await ids(broken)).toEqual(['new', 'restored', 'cleared']);
});

test('a failing source has no hits, and there are never more than the limit', async () => {
  const many = Array.from({ length: 60 }, (_, second) => message(`m${second}`, second));
  const found = await ids({
    server: async () => Promise.reject(new Error()),
    local: local(...many),
  });
  // The fake returns all 60 messages whatever limit it is given, so the final slice after sorting
  // is what keeps the newest 40.
  expect(found).toHaveLength(40);
  expect(found[0]).toBe('m59');
});

const file = '\u0001qm-file:{"id":"f","key":"k","size":1,"name":"Plan.pdf","caption":" the plan "}';
const media = { id: 'f', mime: 'a/b', name: 'sealed.bin', size: 1 };

// An encrypted message gives text only when it is also secure, and its file name then comes from
// the body rather than from the media. The same file body in a message that isn't encrypted gives
// nothing.
test.each<[Partial<KeptMessage>, string]>([
  [{ body: ' text ' }, ' text '],
  [{ body: ' text ', media }, 'text \u00b7 sealed.bin'],
  [{ kind: 'op' }, ''],
  [{ enc: true, body: 'sealed' }, ''],
  [{ enc: true, secure: true, media, body: file }, 'the plan \u00b7 Plan.pdf'],
  [{ enc: true, secure: true, body: '\u0001qm-file:{' }, ''],
  [{ body: file }, ''],
  [{ kind: 'file', media, body: ' ' }, 'sealed.bin'],
])('of %j search sees %j', (given, text) => {
  expect(searchableText(message('m', 1, given))).toBe(text);
});

test('letter case and blanks around a query do not matter', () => {
  expect(matchesQuery('The PLAN', ' plan ')).toBe(true);
  expect(matchesQuery('The PLAN', 'plane')).toBe(false);
  // A blank query matches everything here; findMessages turns such queries away before any source
  // is asked.
  expect(matchesQuery('', ' ')).toBe(true);
});
