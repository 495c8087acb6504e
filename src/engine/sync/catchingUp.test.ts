import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const GROUPS = 30;
const REQUEST_MS = 2000;
/** As many requests as a phone sends at once. */
const REQUESTS_AT_ONCE = 5;

/** From now on each request of this device takes two seconds, and at most five wait for an answer. */
function slowLine(device: Device) {
  const { network } = people.world;
  const { exchange } = network;
  const lanes = Array.from({ length: REQUESTS_AT_ONCE }, () => Promise.resolve());
  let next = 0;
  vi.spyOn(network, 'exchange').mockImplementation((one) => {
    if (one.device !== device.id) return exchange(one);
    const lane = next++ % REQUESTS_AT_ONCE;
    const answer = lanes[lane]!.then(() => sleep(REQUEST_MS)).then(() => exchange(one));
    lanes[lane] = answer.then(
      () => {},
      () => {},
    );
    return answer;
  });
}

async function secondsUntil(isDone: () => unknown): Promise<number> {
  for (let seconds = 0; seconds < 120; seconds++) {
    if (isDone()) return seconds;
    await people.world.pass(1000);
  }
  return Number.POSITIVE_INFINITY;
}

/** Budi comes out of a tunnel, or starts his app in the morning. Many encrypted groups have news. */
async function afterAbsence(kind: string) {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const groups: string[] = [];
  for (let count = 0; count < GROUPS; count++) {
    const id = await during(ani.chats.createGroup(`Group ${count}`, [budi.userId]));
    await during(ani.chats.enableE2EE(id));
    groups.push(id);
  }
  await during(ani.chats.send(groups[0]!, 'Old'));
  await world.pass(20_000);
  world.network.offlineUntil.set(budi.id, Number.POSITIVE_INFINITY);
  await world.pass(5000);
  void budi.chats.send(chatId, 'Written offline');
  await world.pass(60_000);
  if (kind === 'a start') budi.kill();
  for (const id of groups.slice(1)) await during(ani.chats.send(id, 'News'));
  await during(ani.chats.send(chatId, 'Early'));
  slowLine(budi);
  world.network.offlineUntil.delete(budi.id);
  budi.start();
  return { ani, budi, chatId, groups };
}

test.each(['a tunnel', 'a start'])(
  'after %s, news in other chats does not wait until the encrypted ones have caught up',
  async (kind) => {
    const { during } = people;
    const { ani, budi, chatId, groups } = await afterAbsence(kind);
    const shows = (device: Device, id: string, text: string) =>
      device.row(id)?.messages.some((message) => message.text === text && message.seq);
    expect(await secondsUntil(() => shows(budi, chatId, 'Early'))).toBeLessThan(5);
    expect(await secondsUntil(() => shows(ani, chatId, 'Written offline'))).toBeLessThan(5);
    await during(ani.chats.send(chatId, 'Late'));
    const isLateHeard = () => budi.incoming.some(({ message }) => message.body === 'Late');
    expect(await secondsUntil(isLateHeard)).toBeLessThan(8);

    const withNews = groups.slice(1);
    const isAllShown = () => withNews.every((id) => shows(budi, id, 'News'));
    expect(isAllShown()).toBe(false);
    expect(await secondsUntil(isAllShown)).toBeLessThan(40);
    expect(budi.row(groups[0]!)!.messages.at(-1)).toMatchObject({ text: 'Old' });
    await people.world.pass(10_000);
    // Whatever came during the tunnel is announced once, and with its text.
    const heard = budi.incoming.flatMap(({ chatId: id, conversation }) =>
      withNews.includes(id) ? [conversation.last?.body] : [],
    );
    expect(heard).toEqual(kind === 'a start' ? [] : withNews.map(() => 'News'));
  },
);
