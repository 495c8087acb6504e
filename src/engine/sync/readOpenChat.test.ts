import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elapsedMs } from '#test/simulation/clock';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test.each(['moved to this device', 'encrypted'])(
  'the open chat stays readable if the connection is lost just after it was %s',
  async (change) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    for (const text of ['One', 'Two', 'Three']) await during(ani.chats.send(chatId, text));
    budi.open(chatId);
    await world.pass(5000);
    const { fetch } = world.network;
    const pull = vi.spyOn(world.network, 'fetch').mockImplementation((address, init) => {
      const isPull = address.includes(`${chatId}/messages?`) && init?.method !== 'POST';
      if (isPull) world.network.offlineUntil.set(budi.id, elapsedMs() + 60_000);
      return fetch(address, init);
    });
    const { setStorage, enableE2EE } = budi.chats;
    void (change === 'encrypted' ? enableE2EE(chatId) : setStorage(chatId, 'device'));
    const texts = () =>
      budi.row(chatId)!.messages.flatMap(({ kind, text }) => (kind === 'system' ? [] : text));
    for (let seconds = 0; seconds < 50; seconds++) {
      await world.pass(1000);
      expect(texts()).toEqual(['One', 'Two', 'Three']);
    }
    expect(pull).toHaveBeenCalled();
    pull.mockRestore();
    world.network.offlineUntil.delete(budi.id);
    await during(ani.chats.send(chatId, 'Four'));
    await world.pass(60_000);
    expect(texts()).toEqual(['One', 'Two', 'Three', 'Four']);
    const stored = await budi.store.list(chatId);
    expect(stored.filter(({ kind }) => kind === 'text')).toHaveLength(4);
  },
);
