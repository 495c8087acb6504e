/*
 * Follows direct chats between two people through the public routes and the event stream. Each
 * test starts from a fresh service, so sequence numbers begin at 1 and can be written out as
 * expected values. The tests mostly let one person act and then check what the other one sees,
 * because delivery, read marks, blocks and privacy settings give the two different views of the
 * same chat. Within a test, later expectations build on the messages and marks from earlier steps.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { messageId, signIn } from '../testClient';

/**
 * Ani creates the chat, and the tests below rely on the member order: she is members[0] and Budi
 * is members[1].
 */
async function twoPeople() {
  const service = createService();
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const { id } = await ani.get('POST /v1/conversations', {
    kind: 'direct',
    memberIds: [budi.id],
    title: '',
  });
  return { service, ani, budi, chat: `/v1/conversations/${id}`, id };
}

test('a message reaches the other person over the stream, and its read mark comes back', async () => {
  const { ani, budi, chat, id } = await twoPeople();
  // Budi's stream opens first, so he hears Ani come online. She gets no presence event for him, as
  // the next event read from her stream is already the one about the message.
  const budiHears = await budi.events();
  const aniHears = await ani.events();
  expect(await budiHears.next()).toEqual({ name: 'ready', callHistory: true });
  expect(await budiHears.next()).toMatchObject({ name: 'presence', u: ani.id, on: true });
  expect(await aniHears.next()).toMatchObject({ name: 'ready' });

  await ani.get(`POST ${chat}/typing`, { on: true });
  const sent = await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'Halo, Budi!' });
  expect(sent).toMatchObject({ seq: 1, senderId: ani.id, kind: 'text', conversationId: id });
  // Events are read in the order they were sent, so the typing event has to come before the
  // message. Ani's stream skips it: her next event is conv.
  expect(await budiHears.next()).toEqual({ name: 'typing', c: id, u: ani.id, on: true });
  expect(await budiHears.next()).toEqual({ name: 'conv', c: id });
  expect(await aniHears.next()).toEqual({ name: 'conv', c: id });

  const { conversation } = await budi.get(`GET ${chat}`);
  expect(conversation).toMatchObject({ lastSeq: 1, unread: 1, last: { body: 'Halo, Budi!' } });
  const { messages } = await budi.get(`GET ${chat}/messages?before=0&limit=50`);
  expect(messages).toEqual([sent]);

  // The mark is capped at the newest message: 99 becomes 1, as the marks below show.
  await budi.get(`POST ${chat}/read`, { seq: 99 });
  expect(await aniHears.next()).toEqual({ name: 'conv', c: id });
  const after = (await ani.get(`GET ${chat}`)).conversation;
  const marks = after.members.map((one: { lastReadSeq: number }) => one.lastReadSeq);
  // Sending didn't move Ani's own mark, which is still 0. Reading leaves rev as it was, although
  // it does cause a conv event.
  expect([marks, after.rev]).toEqual([[0, 1], conversation.rev]);

  await budiHears.close();
  expect(await aniHears.next()).toMatchObject({ name: 'presence', u: budi.id, on: false });
});

test('a repeated id is the same message, even concurrently; the id of another sender is refused', async () => {
  const { ani, budi, chat } = await twoPeople();
  const message = { id: messageId(), body: 'once' };
  // Three requests with one id run at once, and all must return the message with seq 1.
  const sent = await Promise.all([1, 2, 3].map(() => ani.get(`POST ${chat}/messages`, message)));
  // A late repeat with another body gets the stored message back, so the body remains "once".
  const late = await ani.get(`POST ${chat}/messages`, { ...message, body: 'sealed anew' });
  expect(new Set([...sent, late].map((one) => `${one.seq} ${one.body}`))).toEqual(
    new Set(['1 once']),
  );
  expect((await budi.get(`GET ${chat}/messages`)).messages).toHaveLength(1);
  // Ids are shared by all senders in the chat, so Budi can't reuse Ani's, even with the same body.
  expect((await budi.ask(`POST ${chat}/messages`, message)).body.error.code).toBe('conflict');
});

test('an unchanged list is a 304 with a Date, a changed one has another tag', async () => {
  const { ani, budi, chat } = await twoPeople();
  const first = await ani.ask('GET /v1/conversations');
  const tag = { 'If-None-Match': first.headers.get('ETag') ?? '' };
  const same = await ani.ask('GET /v1/conversations', undefined, tag);
  // The reply to a matching tag has no body but still has to carry the Date header.
  expect([same.status, same.body.length, same.headers.has('Date')]).toEqual([304, 0, true]);
  await budi.get(`POST ${chat}/messages`, { id: messageId(), body: 'news' });
  expect((await ani.ask('GET /v1/conversations', undefined, tag)).status).toBe(200);
});

test('pages run both ways and only a short one is the last', async () => {
  const { ani, chat } = await twoPeople();
  for (const body of ['1', '2', '3', '4', '5']) {
    await ani.get(`POST ${chat}/messages`, { id: messageId(), body });
  }
  const page = async (query: string) =>
    (await ani.get(`GET ${chat}/messages?${query}`)).messages
      .map((one: { body: string }) => one.body)
      .join('');
  // Here before=0 stands for the newest page rather than for messages below 0. Pages are in
  // ascending order in both directions.
  expect(await page('before=0&limit=2')).toBe('45');
  expect(await page('before=4&limit=2')).toBe('23');
  // Just one message lies below seq 2, so the page is shorter than its limit, which tells the
  // client that it has reached the start.
  expect(await page('before=2&limit=2')).toBe('1');
  expect(await page('after=0&limit=3')).toBe('123');
  expect(await page('after=3&limit=3')).toBe('45');
});

test('edits, deletions, reactions and pins change the record in its place', async () => {
  const { ani, budi, chat } = await twoPeople();
  const { id } = await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'teh' });
  await ani.get(`PATCH ${chat}/messages/${id}`, { body: 'the' });
  // Sending the same reaction twice must leave Budi listed once, because on sets the state and
  // doesn't toggle it.
  for (let times = 0; times < 2; times++) {
    await budi.get(`POST ${chat}/messages/${id}/reactions`, { emoji: '👍', on: true });
  }
  await budi.get(`PUT ${chat}/pin`, { messageId: id });
  const read = async () => (await budi.get(`GET ${chat}`)).conversation;
  const before = await read();
  expect(before).toMatchObject({
    pinnedId: id,
    last: { body: 'the', edited: true, reactions: { '👍': [budi.id] } },
  });

  // Budi could react and pin, but he can't delete a message that Ani wrote.
  expect((await budi.ask(`DELETE ${chat}/messages/${id}`)).status).toBe(403);
  await ani.get(`DELETE ${chat}/messages/${id}`);
  const after = await read();
  // Unlike a read mark, a deletion raises rev. The message stays as the last one, emptied, and its
  // pin and reactions are gone.
  expect(after.rev).toBeGreaterThan(before.rev);
  expect(after).not.toHaveProperty('pinnedId');
  expect(after.last).toMatchObject({ id, deleted: true, body: '' });
  expect(after.last).not.toHaveProperty('reactions');
});

test('a blocked person notices nothing, and their messages are not delivered', async () => {
  const { ani, budi, chat } = await twoPeople();
  await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'before' });
  await ani.get(`PUT /v1/me/blocks/${budi.id}`);
  const lost = await budi.get(`POST ${chat}/messages`, { id: messageId(), body: 'hello?' });
  // Budi gets an ordinary reply with the next number, so nothing in it reveals the block.
  expect(lost.seq).toBe(2);
  // For Ani the chat still ends at seq 1, and the withheld message counts neither as last nor as
  // unread.
  expect((await ani.get(`GET ${chat}`)).conversation).toMatchObject({
    lastSeq: 1,
    unread: 0,
    last: { body: 'before' },
  });
  // The block works in both directions, but the person who set it is told so.
  const refused = await ani.ask(`POST ${chat}/messages`, { id: messageId(), body: 'x' });
  expect(refused.body.error.code).toBe('blocked');

  await ani.get(`DELETE /v1/me/blocks/${budi.id}`);
  await budi.get(`POST ${chat}/messages`, { id: messageId(), body: 'again' });
  await ani.get(`POST ${chat}/read`, { seq: 3 });
  // Lifting the block doesn't deliver what was withheld: of the seqs 1, 2 and 3, Ani gets 1 and 3.
  expect((await ani.get(`GET ${chat}/messages`)).messages).toHaveLength(2);
  const { members } = (await budi.get(`GET ${chat}`)).conversation;
  // Her mark at 3 would suggest that she read seq 2 as well, so unseen lists the gap as a range
  // with both ends included.
  expect(members[0]).toMatchObject({ lastReadSeq: 3, unseen: [[2, 2]] });
});

test('read receipts and presence are mutual, and the own read mark stays correct', async () => {
  const { ani, budi, chat } = await twoPeople();
  await ani.get(`POST ${chat}/messages`, { id: messageId(), body: 'seen?' });
  await budi.get(`POST ${chat}/read`, { seq: 1 });
  const privacy = await budi.get('GET /v1/me/privacy');
  // The settings are sent back whole, and the unknown field own must survive the round trip.
  const hidden = { ...privacy, readReceipts: false, presence: 'nobody', own: 'kept' };
  await budi.get('PUT /v1/me/privacy', hidden);
  expect(await budi.get('GET /v1/me/privacy')).toEqual(hidden);
  // With a stream open Budi is connected, so the missing online field below is due to his privacy
  // setting.
  await budi.events();
  const seenBy = async (who: typeof ani) => (await who.get(`GET ${chat}`)).conversation.members[1];
  // Budi has read up to 1, but Ani sees 0 while his receipts are off. He still sees his real mark.
  expect(await seenBy(ani)).toMatchObject({ lastReadSeq: 0 });
  expect(await seenBy(ani)).not.toHaveProperty('online');
  expect(await seenBy(budi)).toMatchObject({ lastReadSeq: 1 });
});
