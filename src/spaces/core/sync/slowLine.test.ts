/** How soon the others have what a member changes while each request takes two seconds. */
import { expect, onTestFinished, test } from 'vitest';
import { createEditBuffer } from '#/spaces/core/notes/editBuffer';
import { type BuiltOp, createTask, setTaskDone, updateNote } from '#/spaces/core/ops/builders';
import type { NotesState } from '#/spaces/core/types';
import { elapsedMs } from '#test/simulation/clock';
import { delay } from '#test/simulation/network';
import { createSpaceMembers } from '#test/simulation/spaceMembers';

const REQUEST_MS = 2000;
const TASKS = Array.from({ length: 20 }, (_, n) => `task-${n + 100}`);
const NOTE = 'note-0001';

async function setUp() {
  const { world, devices, log, close } = await createSpaceMembers(1, 2);
  onTestFinished(close);
  const [ani, budi] = devices;
  const send = ({ op }: BuiltOp) => ani!.space!.send(op);
  const known = [updateNote(NOTE, {}), ...TASKS.map((id) => createTask({ title: id }, id))];
  // Sent before the line turns slow, so that the note and the tasks exist already and cost no
  // measured time.
  await world.during(Promise.all(known.map(send)));
  await world.pass(5000);
  // Half of the time passes before the server acts and half after it: a post is in the log after
  // one second, but its sender learns that only after two.
  world.network.exchange = async (request) => {
    await delay(REQUEST_MS / 2, request.signal);
    const answer = await request.send();
    await delay(REQUEST_MS / 2, request.signal);
    return answer;
  };
  /** The seconds from now until the other member has it. */
  async function secondsUntil(isThere: (state: NotesState) => boolean) {
    const start = elapsedMs();
    // Looks at the confirmed state, checked every 100 ms, so the result can be a tenth of a second
    // too long.
    while (!isThere(budi!.space!.getSnapshot().confirmed)) await world.pass(100);
    return (elapsedMs() - start) / 1000;
  }
  return { world, log, send, secondsUntil };
}

test('after a minute of typing, the last words arrive nearly as soon as a single change', async () => {
  const { world, log, send, secondsUntil } = await setUp();
  const bodyIs = (text: string) => (state: NotesState) => state.notes.get(NOTE)?.body === text;
  void send(updateNote(NOTE, { body: 'Single' }));
  expect(await secondsUntil(bodyIs('Single'))).toBeLessThan(3.5);

  const before = log.length;
  const buffer = createEditBuffer<{ body: string }>({
    delay: 700,
    send: (_, fields) => void send(updateNote(NOTE, fields)),
  });
  let text = '';
  for (let word = 0; word < 60; word++) {
    text += `word${word}`;
    buffer.set('', 'body', text);
    await world.pass(1000);
  }
  expect(await secondsUntil(bodyIs(text))).toBeLessThan(5);
  // Sixty words are typed in sixty seconds, but a post takes two, so about thirty fit in. Staying
  // under 35 means that a waiting edit gives way to a later one.
  expect(log.length - before).toBeLessThan(35);
});

test('twenty quick ticks take less than half the time of one by one', async () => {
  const { world, send, secondsUntil } = await setUp();
  for (const id of TASKS) {
    void send(setTaskDone(id, true));
    await world.pass(100);
  }
  const seconds = await secondsUntil(({ tasks }) => TASKS.every((id) => tasks.get(id)?.done));
  // One by one, twenty posts take 40 seconds. Here the first goes alone and the other 19 in seven
  // groups of up to three. The last group starts at about 14 seconds, arrives at 15 and is read by
  // 17; two of these passed while ticking, which leaves about 15.
  expect(seconds).toBeLessThan(16);
});
