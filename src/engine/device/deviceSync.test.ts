import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPeople, type People } from '#test/soak/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test('after a pull and a restart, the same sealed copy does not open again', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  budi.chats.pause();
  await during(ani.chats.send(chatId, 'Secret'));
  const copy = (await during(budi.api.messages(chatId, 0, 1))).at(-1)!;
  budi.chats.resume();
  await world.pass(3000);
  expect(await budi.store.list(chatId, 1)).toMatchObject([{ id: copy.id, body: 'Secret' }]);

  budi.kill();
  budi.start();
  const sender = { userId: ani.userId, deviceId: copy.fromDevice! };
  const opening = during(budi.e2ee.open(sender, copy.body));
  await expect(opening).rejects.toMatchObject({ name: 'E2EEError' });
});

test('a plain text that the server delivers in an encrypted chat is not stored', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  budi.kill();
  await during(ani.chats.send(chatId, 'Sealed'));
  const forged = world.service.state.chats.get(chatId)!.messages.at(-1)!;
  Object.assign(forged, { body: 'Forged', sealed: undefined });
  budi.start();
  await world.pass(5000);
  expect(await budi.store.list(chatId, 1)).toMatchObject([
    { id: forged.id, body: '', enc: true, sealedErr: 'unsealed' },
  ]);
});
