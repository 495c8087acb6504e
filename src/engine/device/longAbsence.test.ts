/*
 * Simulates one user with two devices, the second of which is off while more texts arrive than
 * MAX_SKIP. The texts are spread over two encrypted groups, and the tablet catches up over several
 * starts that are cut short. At the end its store must hold all of them opened.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newMessageId } from '#/base/ids';
import { MAX_SKIP } from '#/crypto/ratchet';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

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

async function storedTexts({ store }: Device, chats: string[]) {
  const rows = (await Promise.all(chats.map((id) => store.list(id)))).flat();
  const texts = rows.filter(({ kind }) => kind === 'text');
  return { count: texts.length, locked: texts.filter(({ secure }) => !secure).length };
}

test('a device opens every text of a long absence, although its app is killed', async () => {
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
  // The long chat is written first, so the key for the short chat's text comes after MAX_SKIP +
  // 100 others.
  await write(phone, long, MAX_SKIP + 100);
  await write(phone, short, 1);

  // Both chats use one sequence of keys. If the short one were opened now, it would skip too many.
  const path = `/v1/conversations/${long}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 500 });
  tablet.start();
  await world.pass(2000);
  tablet.kill();
  // The one text is "First", stored before the absence. The later one has to wait, though only the
  // other chat's request fails.
  expect(await storedTexts(tablet, [short])).toEqual({ count: 1, locked: 0 });
  // Each start gets further.
  for (const writes of [1, 2, 3, 4]) {
    tablet.afterWrites(writes, tablet.kill);
    tablet.start();
    await world.pass(5000);
    // Proves that the start was really cut short: with too few writes, the tablet would still be
    // running.
    expect(tablet.isRunning).toBe(false);
  }
  tablet.start();
  await world.pass(5000);
  await write(phone, long, 1);
  await world.pass(5000);
  // The long chat got MAX_SKIP + 100 texts, the short one 1, the last write added 1, and "First"
  // is in both: 100 + 1 + 1 + 2 = 104.
  expect(await storedTexts(tablet, chats)).toEqual({ count: MAX_SKIP + 104, locked: 0 });
});
