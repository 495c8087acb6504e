/*
 * Runs backups and restores between simulated devices, and checks which removed messages come
 * back. A scenario sends messages, lets simulated time pass until they have arrived, backs the
 * conversation up into memory, and only then removes or deletes something, so the file still holds
 * what the device has lost. `restore` feeds those bytes to `restoreBackup`, reloads the
 * conversations it touched, and passes time again before a test looks at the result. `people` is
 * made anew for every test, while one `code` both seals and opens the files.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { concatBytes } from '#/crypto/bytes';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';
import { newBackupCode } from './backupCode';
import { createBackup } from './createBackup';
import { restoreBackup } from './restoreBackup';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const code = newBackupCode();

async function backUp({ store, userId }: Device, chatId: string) {
  const chunks: Uint8Array[] = [];
  // `void` drops the number that `push` returns, so the sink gives back nothing to wait for.
  const write = (chunk: Uint8Array) => void chunks.push(chunk);
  await people.during(createBackup(store, { userId, chatIds: [chatId], code, write }));
  return concatBytes(...chunks);
}

async function restore({ store, userId, chats }: Device, file: Uint8Array) {
  let at = 0;
  // `at` may run past the end, because `subarray` clamps. With 2 bytes left, a read of 4 returns
  // those 2, and the next read of 1 returns none, which is how `restoreBackup` finds that nothing
  // follows the end record.
  const read = (length: number) => {
    at += length;
    return file.subarray(at - length, at);
  };
  const context = chats.restoreContext;
  const result = await people.during(restoreBackup(store, { userId, code, read, context }));
  await people.during(chats.reloadLocal(result.chatIds));
  await people.world.pass(4000);
  return result;
}

/** Budi has a backup with two messages of Ani. Then he removes the one in question on his device. */
async function removedMessage(at: number) {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  for (const one of [ani, budi]) await during(one.chats.setStorage(chatId, 'device'));
  for (const text of ['One', 'Two']) await during(ani.chats.send(chatId, text));
  for (const one of [ani, budi]) one.open(chatId);
  await world.pass(4000);
  const file = await backUp(budi, chatId);
  // Taken before the removal, since the row can't be looked up afterwards.
  const { id, seq } = budi.row(chatId)!.messages[at]!;
  const remove = () => during(budi.chats.removeLocal(chatId, id));
  await remove();
  const shown = () => budi.row(chatId)!.messages.map(({ text }) => text);
  return { ani, budi, chatId, file, id, seq, remove, shown };
}

test.each([0, 1])(
  'a message that was removed on this device returns with a backup: %i',
  async (at) => {
    const { world } = people;
    const { budi, chatId, file, shown } = await removedMessage(at);
    expect(shown()).toHaveLength(1);
    expect(await restore(budi, file)).toMatchObject({ restored: 1 });
    expect(shown()).toEqual(['One', 'Two']);
    // The restart shows that the message is in the store and not just in memory. Until the
    // conversation is opened again, only its latest message is expected.
    budi.open();
    budi.kill();
    budi.start();
    await world.pass(4000);
    expect(shown()).toEqual(['Two']);
    budi.open(chatId);
    await world.pass(4000);
    expect(shown()).toEqual(['One', 'Two']);
  },
);

test('a restored message that is removed again stays away, whatever the others do to it', async () => {
  const { world, during } = people;
  const { ani, budi, chatId, file, id, seq, remove, shown } = await removedMessage(1);
  await restore(budi, file);
  await remove();
  ani.chats.react(chatId, id, '👍', seq);
  await world.pass(4000);
  ani.chats.edit(chatId, id, 'Two, edited');
  await world.pass(4000);
  await during(ani.chats.send(chatId, 'Three'));
  await world.pass(4000);
  expect(shown()).toEqual(['One', 'Three']);
  // Two rows, for One and Three: the removed message must be gone from the store too, not merely
  // hidden from the list.
  expect(await budi.store.list(chatId)).toHaveLength(2);
});

test.each(['before', 'after'])(
  'a message that was deleted for everyone %s it was removed here does not return',
  async (when) => {
    const { world, during } = people;
    const { ani, budi, chatId, file, id, seq, remove, shown } = await removedMessage(1);
    // `removedMessage` has already removed the message, which suits "after". For "before" it is
    // restored first, so that the deletion comes while the message is here and the second removal
    // follows it.
    if (when === 'before') await restore(budi, file);
    ani.chats.remove(chatId, [id], undefined, () => seq);
    await world.pass(4000);
    if (when === 'before') await remove();
    await during(ani.chats.send(chatId, 'Three'));
    expect(await restore(budi, file)).toMatchObject({ restored: 0 });
    expect(shown()).toEqual(['One', 'Three']);
  },
);

test('a message that was deleted for everyone does not return to a group that the user rejoined', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await during(budi.chats.setStorage(groupId, 'device'));
  for (const text of ['One', 'Two']) await during(ani.chats.send(groupId, text));
  for (const one of [ani, budi]) one.open(groupId);
  await world.pass(4000);
  const file = await backUp(budi, groupId);
  const { id, seq } = ani.row(groupId)!.messages.find(({ text }) => text === 'One')!;
  ani.chats.remove(groupId, [id], undefined, () => seq);
  await world.pass(4000);
  await during(ani.chats.removeMember(groupId, budi.userId));
  await world.pass(4000);
  await during(budi.chats.forgetRemoved(groupId));
  await during(ani.chats.addMembers(groupId, [budi.userId]));
  await world.pass(4000);
  // Two returns because leaving the group isn't a deletion. One is dropped even though the group
  // was forgotten and joined again in between.
  expect(await restore(budi, file)).toMatchObject({ restored: 1, dropped: 1 });
  expect(budi.row(groupId)!.messages[0]).toMatchObject({ text: 'Two' });
});
