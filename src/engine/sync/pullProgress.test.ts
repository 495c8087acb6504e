/*
 * Lets one simulated person write to another in an encrypted chat, and checks how soon the text
 * reaches the receiver's rows and how often those rows are replaced.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test('a new encrypted text shows at once in the open chat, and renders the list once if it is closed', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  budi.open(chatId);
  await world.pass(90_000);
  const isShown = (text: string) => budi.row(chatId)!.messages.at(-1)?.text === text;
  void ani.chats.send(chatId, 'One');
  await world.pass(100);
  expect(isShown('One')).toBe(true);

  budi.open(undefined);
  await world.pass(10_000);
  // Starts with the present array, so the size minus one counts the new arrays seen in the 5 ms
  // samples.
  const lists = new Set([budi.rows]);
  void ani.chats.send(chatId, 'Two');
  for (let ms = 0; ms < 2000; ms += 5) {
    await world.pass(5);
    lists.add(budi.rows);
  }
  expect([isShown('Two'), lists.size - 1]).toEqual([true, 1]);
});
