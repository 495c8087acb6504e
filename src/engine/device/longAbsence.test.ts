import { afterEach, beforeEach, expect, test } from 'vitest';
import { newMessageId } from '#/base/ids';
import { MAX_SKIP } from '#/crypto/ratchet';
import type { Device } from '#test/soak/device';
import { createPeople, type People } from '#test/soak/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** Posts sealed texts directly, because the app would take minutes. */
async function write({ api, e2ee, userId }: Device, chatId: string, count: number) {
  const session = api.sendSession(userId);
  const posts = Array.from({ length: count }, async () => {
    const copies = await e2ee.seal('text', [userId]);
    await session.sendSealed(chatId, newMessageId(), copies);
  });
  await people.during(Promise.all(posts));
}

test('a device opens every text of a long absence, although its app is killed again and again', async () => {
  const { world, during } = people;
  const phone = await people.phone('Ani', '+628110000001');
  const tablet = await people.phone('Ani', '+628110000001', 'tablet');
  const chats: string[] = [];
  for (const title of ['Long', 'Short']) {
    const id = await during(phone.chats.createGroup(title, []));
    await during(phone.chats.enableE2EE(id));
    await during(phone.chats.send(id, 'First'));
    chats.push(id);
  }
  await world.pass(5000);
  tablet.kill();
  const [long, short] = chats as [string, string];
  // The device has one sequence of keys for both chats, and the shorter one is pulled first.
  await write(phone, long, MAX_SKIP + 100);
  await write(phone, short, 1);

  for (let writes = 1; writes <= 12; writes++) {
    tablet.afterWrites(writes, tablet.kill);
    tablet.start();
    await world.pass(5000);
  }
  tablet.kill();
  tablet.start();
  await world.pass(5000);
  await write(phone, long, 1);
  await world.pass(5000);
  const rows = (await Promise.all(chats.map((id) => tablet.store.list(id)))).flat();
  const texts = rows.filter(({ kind }) => kind === 'text');
  expect(texts).toHaveLength(MAX_SKIP + 104);
  expect(texts.filter(({ secure }) => !secure)).toEqual([]);
});
