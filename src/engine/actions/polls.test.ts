/*
 * Drives the poll reader and its votes with two simulated people, a faulty service and a clock
 * that moves through `world.pass`. `openPoll` brings both people to the same start: the poll is
 * delivered, Budi's reader runs and its first results are in. The tests then vote, close, leave
 * the chat or break the network, let time pass, and compare the results store with the requests
 * that were sent. Asking `people.requests` also empties the log, so a bare call with `/./` marks
 * the point from which a test counts.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { t } from '#/i18n/t';
import { encodePoll } from '#/model/bodies/pollBody';
import { pollIds } from '#/model/messages/polls';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';
import { forgetPolls } from './pollCache';
import { createPolls } from './polls';

const READS = /GET .*\/polls/;
const VOTES = /PUT .*\/vote/;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** Ani has sent a poll, and Budi has the chat open. */
async function openPoll() {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const poll = encodePoll({ question: 'Lunch?', options: ['Yes', 'No'], multiple: false })!;
  await during(ani.chats.send(chatId, poll));
  budi.open(chatId);
  await world.pass(3000);
  const errors: string[] = [];
  const polls = createPolls(budi.api, chatId, (text) => errors.push(text));
  // Nothing calls `follow` by itself here, so a test decides when the reader learns of a change.
  // Until then Budi's results stay as they were, even if the row has moved on.
  const follow = () => {
    const { messages, rev } = budi.row(chatId)!;
    polls.follow(pollIds(messages), rev);
  };
  const [id] = pollIds(budi.row(chatId)!.messages);
  const stop = polls.start();
  follow();
  await world.pass(2000);
  const state = () => polls.results.get().states.get(id!);
  await people.requests(/./);
  return { ani, budi, chatId, id: id!, polls, errors, stop, state, follow };
}

test('reads once for each change of the chat, and shows a vote at once', async () => {
  const { world, during } = people;
  const { ani, chatId, id, polls, state, follow } = await openPoll();
  expect(state()).toMatchObject({ counts: [0, 0], mine: [] });
  await world.pass(20_000);
  expect(await people.requests(READS)).toEqual([]);
  polls.toggle(id, 1);
  // `changePoll` marks the poll busy before its first await, so this second call returns at once.
  // One vote is sent, and the counts become [0, 1] rather than [1, 0].
  polls.toggle(id, 0);
  expect(polls.results.get().busy.has(id)).toBe(true);
  await world.pass(4000);
  expect(await people.requests(VOTES)).toHaveLength(1);
  expect(state()).toMatchObject({ counts: [0, 1], mine: [1] });
  await during(ani.api.votePoll(chatId, id, [0]));
  await world.pass(3000);
  follow();
  await world.pass(3000);
  expect(state()).toMatchObject({ counts: [1, 1], mine: [1] });

  // Every row of the chat renders again when the results are replaced.
  const before = polls.results.get();
  await people.requests(/./);
  // The revision only has to differ from the last one to cause a read. The request count shows
  // that the read took place, so the unchanged object comes from the comparison in `readResults`.
  polls.follow([id], 999);
  await world.pass(3000);
  expect(await people.requests(READS)).toHaveLength(1);
  expect(polls.results.get()).toBe(before);
});

test('a vote on a closed poll is reported, and the results are read again', async () => {
  const { world, during } = people;
  const { ani, chatId, id, polls, errors, state } = await openPoll();
  polls.close(id);
  await during(ani.api.closePoll(chatId, id));
  // Budi's reader hasn't followed the closing, so his results still show an open poll and the vote
  // goes out. After the refusal `changePoll` wakes the loop, and that read brings `closed`. The
  // later toggle then stops before any request.
  polls.toggle(id, 0);
  await world.pass(4000);
  expect(errors).toEqual([t('shared.poll.closed')]);
  expect([state()?.closed, polls.results.get().busy.size]).toEqual([true, 0]);
  await people.requests(/./);
  polls.toggle(id, 0);
  await world.pass(2000);
  expect(await people.requests(VOTES)).toEqual([]);
});

test.each([
  ['the answer is lost', { lose: true }],
  ['no answer comes', { delayMs: 25_000 }],
  ['the server is busy', { status: 503, times: 3 }],
])('a vote and the closing of a poll are sent again when %s', async (_name, fault) => {
  const { world } = people;
  const { ani, chatId, id, polls, errors, state } = await openPoll();
  // Ani needs a reader of her own, because `close` sends nothing unless the results say
  // `canClose`. `follow` may come before `start`: it only stores what is wanted, and `start` arms
  // the first read.
  const own = createPolls(ani.api, chatId, (text) => errors.push(text));
  own.follow([id], 1);
  const end = own.start();
  await world.pass(2000);
  // The spread comes last, so `times: 3` of the busy case replaces the 1. Attempts 0, 1 and 2 fail
  // and attempt 3 succeeds, before the limit of 4 repeats ends the vote.
  await world.service.control('/fault', { method: 'PUT', path: '*/vote', times: 1, ...fault });
  await world.service.control('/fault', { method: 'POST', path: '*/close', times: 1, ...fault });
  polls.toggle(id, 0);
  await world.pass(30_000);
  own.close(id);
  await world.pass(30_000);
  expect(state()).toMatchObject({ mine: [0] });
  // One vote is counted although it was sent more than once, since a repeated vote replaces the
  // earlier one.
  expect(own.results.get().states.get(id)).toMatchObject({ counts: [1, 0], closed: true });
  expect(errors).toEqual([]);
  end();
});

test('a vote that can not be sent is given up, and the reopened chat says so', async () => {
  const { world } = people;
  const { budi, chatId, id, polls, errors, stop } = await openPoll();
  await world.service.control('/fault', { method: 'PUT', path: '*/vote', times: 99, status: 503 });
  const outcome = () => [errors.length, polls.results.get().busy.size];
  polls.toggle(id, 0);
  stop();
  // The second reader shares the cache, so `isShown` holds again for the vote of the first one.
  // That vote ends with its fifth failure at the latest instead of using the full minute, and
  // still reports to the first reader's `onError`.
  const end = createPolls(budi.api, chatId, () => {}).start();
  await world.pass(10_000);
  expect(outcome()).toEqual([0, 1]);
  await world.pass(10_000);
  expect(outcome()).toEqual([1, 0]);

  // By then the user may have voted on another device.
  await people.requests(/./);
  polls.toggle(id, 0);
  await world.pass(300);
  // The date jumps while the vote waits for its first repeat. After the sleep `untilAnswered`
  // finds its 60,000 ms used up and throws, so one request is all that was sent.
  world.shiftDate(3_600_000);
  await world.pass(10_000);
  expect([await people.requests(VOTES), ...outcome()]).toMatchObject([{ length: 1 }, 2, 0]);
  end();
});

test('a vote is repeated for a minute after the chat was left, and a failure names the poll', async () => {
  const { world } = people;
  const { id, polls, errors, stop, state } = await openPoll();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  polls.toggle(id, 0);
  // With no reader shown, the limit of 4 repeats doesn't apply and only the minute counts. Below,
  // the second vote is still silent after 40 s and has failed after 62 s.
  stop();
  await world.pass(30_000);
  world.network.conditions = RELIABLE;
  await world.pass(12_000);
  expect([state()?.mine, errors]).toEqual([[0], []]);

  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  polls.toggle(id, 1);
  await world.pass(40_000);
  expect(errors).toEqual([]);
  await world.pass(22_000);
  expect(errors).toEqual([`Poll: ${t('shared.poll.failed')}`]);
});

test('results requested before a vote do not hide that vote', async () => {
  const { world } = people;
  const { chatId, id, polls, state } = await openPoll();
  await world.service.control('/fault', { method: 'GET', path: '*/polls', delayMs: 3000 });
  polls.follow([id], 999);
  await world.pass(1500);
  // The slow read is under way and has noted the cache's `epoch`. The vote raises it, so the late
  // answer without the vote is dropped.
  polls.toggle(id, 0);
  const seen: unknown[] = [];
  const off = polls.results.subscribe(() => seen.push(state()?.mine.length));
  await world.pass(8000);
  off();
  // Marking the poll busy notifies with the old state, hence a 0 first. Once the vote's 1 has
  // appeared, no 0 may follow.
  expect(seen.indexOf(0)).toBeLessThan(seen.indexOf(1));
  expect(seen.slice(seen.indexOf(1))).not.toContain(0);
  expect(chatId && state()).toMatchObject({ mine: [0] });
});

test('a reader that gave up without a network reads again when the chat is reopened', async () => {
  const { world } = people;
  const { budi, chatId, id, stop, polls } = await openPoll();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  polls.follow([id], 1000);
  await world.pass(150_000);
  stop();
  world.network.conditions = RELIABLE;
  await people.requests(/./);
  const again = createPolls(budi.api, chatId, () => {});
  again.follow([id], 1000);
  // The failure budget is shared by readers of the same session and chat, so this one inherits a
  // stopped budget. `start` has to recover it, or no read would follow.
  const end = again.start();
  await world.pass(2000);
  expect(await people.requests(READS)).toHaveLength(1);
  end();
});

test('the results stay for the next opening, until the engine stops', async () => {
  const { budi, chatId, id, stop, polls } = await openPoll();
  stop();
  const again = createPolls(budi.api, chatId, () => {});
  expect(again.results.get().states.get(id)).toMatchObject({ counts: [0, 0] });
  const end = again.start();
  // Both readers use one store, so one reset empties both. The cache now belongs to an earlier
  // generation, which is why the `follow` below leads to no read.
  forgetPolls();
  expect([again.results.get().states.size, polls.results.get().states.size]).toEqual([0, 0]);
  await people.requests(/./);
  again.follow([id], 1000);
  await people.world.pass(5000);
  expect(await people.requests(READS)).toEqual([]);
  end();
});
