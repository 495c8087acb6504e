/** Headless members of one space on the local server, with a bad network and restarts. */
import { afterEach, expect, test } from 'vitest';
import { NetworkError } from '#/base/errors';
import { createTransaction, editTransaction } from '#/spaces/core/ops/builders';
import { createService, type Service } from '#server/handler';
import { append } from '#server/messages/posting';
import { signIn } from '#server/testClient';
import { headlessClient, serveAt } from '#test/headlessClient';
import { memoryMeta } from '#test/memoryMeta';
import { seeded } from '#test/simulation/random';
import { cashBookOps, postOps, seedSpace } from '#test/spaceSeed';
import { canonicalText } from './compacting';
import { createSpaceController } from './spaceController';
import { loadSpaceHeadless } from './spaceJobs';
import { createSpaceOutbox } from './spaceStorage';

/**
 * Runs real controllers against a local service and compares what the members end up with. The
 * first test lets three members write at once while requests and answers get lost and controllers
 * are replaced in the middle of their work, then reads everything over a good connection. The
 * second puts a long run of messages without operations into the log and checks that a reader gets
 * past it. Each test creates its own service, which must exist before anyone joins.
 */
const BASE_URL = 'http://127.0.0.1:1';

let service: Service;
afterEach(() => {
  service.close();
});

/**
 * The cache and the outbox built on it belong to the person, not to a controller. A new controller
 * made from the same object therefore finds what the last one left, as after a restart.
 */
async function join(phone: string) {
  const { id } = await signIn(service, { name: phone, phone });
  const client = headlessClient(BASE_URL);
  await client.signIn(phone);
  const cache = memoryMeta();
  return {
    type: 'ledger',
    meId: id,
    transport: client.chat,
    cache,
    outbox: createSpaceOutbox(cache),
  } as const;
}

test.each([1, 2, 3])('no operation is lost, repeated or reordered (seed %i)', async (seed) => {
  const random = seeded(seed);
  let lossRate = 0;
  let lostAnswers = 0;
  service = createService();
  serveAt(BASE_URL, {
    ...service,
    async handle(request) {
      // A request lost here never reaches the service, while one lost below has already taken
      // effect. At a rate of 0.25 a call fails with a chance of 0.25 + 0.75 × 0.25, about 44 %.
      if (random() < lossRate) throw new NetworkError();
      const response = await service.handle(request);
      if (random() >= lossRate) return response;
      if (request.method === 'POST') lostAnswers += 1;
      throw new NetworkError();
    },
  });
  const people = [
    await join('+628120000001'),
    await join('+628120000002'),
    await join('+628120000003'),
  ];
  const [account] = cashBookOps(0);
  const members = Object.fromEntries(people.map(({ meId }) => [meId, 'editor' as const]));
  const chatId = await seedSpace(await signIn(service), {
    type: 'ledger',
    members,
    ops: [account!],
  });
  const fields = {
    date: '2025-01-01',
    description: 'Tea',
    currency: 'IDR',
    direction: 'out',
    accountId: account!.id,
  } as const;

  lossRate = 0.25;
  await Promise.all(
    people.map(async (person) => {
      let space = createSpaceController({ ...person, chatId });
      for (let n = 0; n < 20; n++) {
        const { op, id } = createTransaction({ ...fields, amount: 1 });
        const edits = [2, 3].map((amount) => editTransaction(id, { amount }).op);
        // The creation and both edits are handed over in one turn, without waiting in between, so
        // keeping their order is up to the controller.
        const work = Promise.all([
          ...[op, ...edits].map((one) => space.send(one)),
          random() < 0.4 && space.refresh(),
        ]);
        // In about three of ten rounds the work isn't awaited, so the controller may be disposed
        // while it is still sending.
        await (random() < 0.3 ? new Promise((resolve) => setImmediate(resolve)) : work);
        if (random() < 0.6) continue;
        space.dispose();
        space = createSpaceController({ ...person, chatId });
      }
      space.dispose();
    }),
  );

  lossRate = 0;
  // The first round gets the leftovers of every outbox posted. A second is needed because the
  // first person has read the log before the others' last operations arrived.
  for (const person of people) await loadSpaceHeadless({ ...person, chatId });
  const views = await Promise.all(people.map((person) => loadSpaceHeadless({ ...person, chatId })));
  // Makes sure that the run really had posts that were stored without the sender knowing, which is
  // where repeats come from.
  expect(lostAnswers).toBeGreaterThan(5);
  expect(new Set(views.map(({ state }) => canonicalText(state))).size).toBe(1);
  // One account and 3 × 20 × 3 operations make 181. A lost one would lower `seq`, a repeat stored
  // twice would raise it.
  expect(views[0]!.state).toMatchObject({ seq: 181, ignored: 0 });
  const histories = [...views[0]!.state.txns.values()].map(({ amount, history }) => [
    amount,
    history.length,
  ]);
  // The amounts go 1, 2, 3, so a final 3 with three steps of history shows that both edits came
  // after the creation and in order.
  expect(histories).toEqual(Array(60).fill([3, 3]));
  expect(await Promise.all(people.map(({ outbox }) => outbox.list()))).toEqual([[], [], []]);
});

test('system messages in the log do not end the reading early', async () => {
  service = createService();
  serveAt(BASE_URL, service);
  const [owner, reader] = [await signIn(service), await join('+628120000001')];
  const ops = cashBookOps(150);
  const chatId = await seedSpace(owner, {
    type: 'ledger',
    members: { [reader.meId]: 'viewer' },
    ops: ops.slice(0, 50),
  });
  for (let n = 0; n < 160; n++) {
    append(service.state, service.state.chats.get(chatId)!, {
      id: `n${n}`,
      authorId: owner.id,
      kind: 'system',
      body: 'about',
    });
  }
  await postOps(owner, chatId, ops.slice(50));
  // The account and 49 transactions come before the system messages, 101 transactions after them.
  // Reading that ended early would find fewer than 150.
  expect((await loadSpaceHeadless({ ...reader, chatId })).state.txns.size).toBe(150);
});
