/*
 * Exercises chats whose members store messages on their devices instead of on the server. Every
 * test starts from deviceKeptChat, which signs two people in to a fresh service and opens a direct
 * chat with server storage still in force. The tests then switch members with keepOnDevice, send,
 * and acknowledge per device. What a client may still read is checked through its replies, and
 * what the server holds is checked in service.state. The order of switching, sending and
 * acknowledging decides the result, so steps can't be moved freely.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { messageId, signIn, type TestClient } from '../testClient';

/**
 * Signing in again with this number and another device name gives a second device of Budi's
 * account, not a new person.
 */
const budisPhone = '+628116666666';

async function deviceKeptChat() {
  const service = createService();
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi', phone: budisPhone, device: 'dPhone' });
  const { id } = await ani.get('POST /v1/conversations', { kind: 'direct', memberIds: [budi.id] });
  const chat = `/v1/conversations/${id}`;
  const say = (body: string) => ani.get(`POST ${chat}/messages`, { id: messageId(), body });
  // The setting belongs to the member, not to the device that sends it: when Budi's phone
  // switches, his tablet is owed copies too.
  const keepOnDevice = (who: TestClient) =>
    who.get(`PUT ${chat}/settings`, { retention: null, storage: 'device' });
  const read = async (who: TestClient) => (await who.get(`GET ${chat}`)).conversation;
  const bodies = async (who: TestClient) =>
    (await who.get(`GET ${chat}/messages`)).messages.map((one: { body: string }) => one.body);
  return { service, ani, budi, id, chat, say, keepOnDevice, read, bodies };
}

test('turning to device storage has each device pull everything again, once', async () => {
  const { ani, budi, chat, say, keepOnDevice, read, bodies } = await deviceKeptChat();
  await say('one');
  await say('two');
  // Both messages were sent before the switch, so they are still on the server and Budi's devices
  // have to fetch them again.
  await keepOnDevice(budi);
  expect(await read(budi)).toMatchObject({
    refetch: true,
    settings: { storage: 'device', effective: { storage: 'device' } },
  });
  // Ani's own storage is unchanged; she is only told that someone else's copies are on devices.
  expect(await read(ani)).toMatchObject({ othersOnDevice: true });
  expect(await bodies(budi)).toEqual(['one', 'two']);
  // Kept to show below that acknowledging doesn't change rev.
  const { rev } = await read(budi);

  // The newest message kept for Budi has seq 2, so 1 doesn't complete the refetch.
  await budi.get(`POST ${chat}/ack`, { seq: 1 });
  expect(await read(budi)).toHaveProperty('refetch');
  const hears = await budi.events();
  // Takes the first event off the stream, so that the next one is caused by the acknowledgement.
  await hears.next();
  await budi.get(`POST ${chat}/ack`, { seq: 2 });
  expect(await hears.next()).toMatchObject({ name: 'conv' });
  const done = await read(budi);
  // The numbers outlive the copies: lastSeq and unread stay 2 although no message is left to show
  // as last.
  expect(done).toMatchObject({ lastSeq: 2, unread: 2, rev });
  expect(done).not.toHaveProperty('refetch');
  expect(done).not.toHaveProperty('last');
  expect(await bodies(budi)).toEqual([]);
  // Ani keeps hers on the server.
  expect(await bodies(ani)).toEqual(['one', 'two']);

  await say('three');
  // A late, lower number must not undo the earlier 2. The acknowledged value stays max(2, 1) = 2,
  // so only seq 3 is still waiting.
  await budi.get(`POST ${chat}/ack`, { seq: 1 });
  expect(await bodies(budi)).toEqual(['three']);
});

test('a message is kept until every device has it, then only a stub that recognises repeats', async () => {
  const { service, ani, budi, id, chat, keepOnDevice, bodies } = await deviceKeptChat();
  // The tablet signs in before the message is sent, so it is owed a copy of its own.
  const tablet = await signIn(service, { phone: budisPhone, device: 'dTablet' });
  await keepOnDevice(ani);
  await keepOnDevice(budi);
  const message = { id: messageId(), body: 'keep me' };
  await ani.get(`POST ${chat}/messages`, message);
  await ani.get(`POST ${chat}/ack`, { seq: 1 });
  await budi.get(`POST ${chat}/ack`, { seq: 1 });
  // The two devices share one account, yet each sees only what it hasn't acknowledged itself.
  expect([await bodies(budi), await bodies(tablet)]).toEqual([[], ['keep me']]);
  await tablet.get(`POST ${chat}/ack`, { seq: 1 });
  // The last acknowledgement empties the body, but the entry stays in the array because a
  // message's seq is its index plus one.
  expect(service.state.chats.get(id)?.messages[0]).toMatchObject({ body: '', seq: 1 });
  // Repeating the same id gets the stub's seq 1 back rather than a second message with seq 2.
  expect(await ani.get(`POST ${chat}/messages`, message)).toMatchObject({ seq: 1 });

  const stub = `${chat}/messages/${message.id}`;
  // Without seq the client hasn't confirmed that the change can only be forwarded to devices.
  const refused = await budi.ask(`POST ${stub}/reactions`, { emoji: '❤️', on: true });
  expect(refused.body.error.code).toBe('device_storage');
  await budi.get(`POST ${stub}/reactions`, { emoji: '❤️', on: true, seq: 1 });
  // A delete carries its seq in the query, a reaction in the body.
  await ani.get(`DELETE ${stub}?seq=1`);

  // The devices that made the changes are owed them as well. Each pass also shows that one
  // device's acknowledgement leaves the queues of the others intact.
  for (const device of [ani, budi, tablet]) {
    const { conversation } = await device.get(`GET ${chat}`);
    expect(conversation.changes).toBe(true);
    const { changes, upto } = await device.get(`GET ${chat}/changes`);
    const about = { messageId: message.id, messageSeq: 1 };
    expect(changes).toEqual([
      { seq: 1, kind: 'react', ...about, userId: budi.id, emoji: '❤️', on: true },
      { seq: 2, kind: 'delete', ...about, userId: ani.id },
    ]);
    // Here upto is 2, which settles both changes at once.
    await device.get(`POST ${chat}/ack`, { changes: upto });
    expect((await device.get(`GET ${chat}`)).conversation).not.toHaveProperty('changes');
    expect(await device.get(`GET ${chat}/changes`)).toEqual({ changes: [], upto: 0 });
  }
});

test('messages waiting only for a device are dropped when it signs out', async () => {
  const { service, budi, id, chat, say, keepOnDevice, bodies, ani } = await deviceKeptChat();
  const tablet = await signIn(service, { phone: budisPhone, device: 'dTablet' });
  await keepOnDevice(ani);
  await keepOnDevice(budi);
  await say('hello');
  // After these two acknowledgements the tablet is the only device that still needs the message.
  await ani.get(`POST ${chat}/ack`, { seq: 1 });
  await budi.get(`POST ${chat}/ack`, { seq: 1 });
  expect(await bodies(tablet)).toEqual(['hello']);
  await tablet.get('POST /v1/auth/logout', {});
  expect(service.state.chats.get(id)?.messages[0]?.keptFor.size).toBe(0);

  // With no device left at all, messages wait for the next one.
  await budi.get('POST /v1/auth/logout', {});
  await say('are you there?');
  const next = await signIn(service, { phone: budisPhone, device: 'dNew' });
  // The first message was released earlier, so the new device gets only the one sent while Budi
  // had no device.
  expect(await bodies(next)).toEqual(['are you there?']);
});

test('a chat keeps its place in the list when only devices have its messages', async () => {
  const { service, ani, budi, chat, say, keepOnDevice } = await deviceKeptChat();
  // Gives the two chats different times, so that the order of the list doesn't hang on a tie.
  await service.clock.advance(1000);
  const citra = await signIn(service, { name: 'Citra' });
  await budi.get('POST /v1/conversations', { kind: 'direct', memberIds: [citra.id] });
  await service.clock.advance(1000);
  await keepOnDevice(budi);
  // Moves this chat ahead of the newer one with Citra. The place must hold after the
  // acknowledgement removes Budi's last copy.
  await say('newest');
  await budi.get(`POST ${chat}/ack`, { seq: 1 });
  const { conversations } = await budi.get('GET /v1/conversations');
  expect(conversations[0]).toMatchObject({ lastSeq: 1, unread: 1 });
  expect(conversations[0]).not.toHaveProperty('last');

  // What was cleared can't be read any more.
  await ani.get(`POST ${chat}/clear`);
  // Ani's clearing counts for Budi too: clearedSeq reaches 1, and the one unread message no longer
  // counts.
  expect((await budi.get(`GET ${chat}`)).conversation).toMatchObject({ unread: 0, clearedSeq: 1 });
});

test('a setting that changes nothing for the chat still reaches the user’s other devices', async () => {
  const { ani, chat } = await deviceKeptChat();
  const hears = await ani.events();
  await hears.next();
  // Server storage is already in force for Ani, so only the event shows that the setting was
  // passed on.
  await ani.get(`PUT ${chat}/settings`, { retention: null, storage: 'server' });
  expect(await hears.next()).toMatchObject({ name: 'conv' });
});
