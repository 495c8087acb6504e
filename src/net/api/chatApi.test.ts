/*
 * Runs the chat client against the server's own request handler, so both sides of the protocol are
 * tested together. Each test gets a new service under the same address and steers it through
 * `service.control`, for example to lose an answer, refuse a request or announce maintenance.
 * `pair` comes first in the tests, as it signs in two users and opens the direct chat in which
 * they act.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newMessageId } from '#/base/ids';
import { checkMaintenance, getMaintenance, ignoreMaintenanceOf } from '#/net/notices/maintenance';
import type { StreamEvent } from '#/net/types';
import { createService, type Service } from '#server/handler';
import { freezeDate } from '#test/freezeDate';
import { headlessClient, serveAt } from '#test/headlessClient';

const BASE = 'http://chat.test';
let service: Service;

beforeEach(() => {
  freezeDate();
  service = createService();
  serveAt(BASE, service);
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

async function pair() {
  const [ani, budi] = [headlessClient(BASE), headlessClient(BASE)];
  await ani.signIn('ani@example.org');
  const { id } = await budi.signIn('budi@example.org');
  const chat = await ani.chat.create('direct', [id]);
  return { ani, budi, chat: chat.id };
}

test('a message whose answer got lost is sent again and stays one', async () => {
  const { ani, budi, chat } = await pair();
  const id = newMessageId();
  // The server stores the message but its answer is lost. The sender cannot tell this from a
  // failed request, so it repeats the send with the same id, and the other user must still see one
  // message.
  await service.control('/fault', {
    method: 'POST',
    path: `/v1/conversations/${chat}/messages`,
    lose: true,
  });
  await expect(ani.chat.send(chat, id, 'Hi')).rejects.toMatchObject({ name: 'NetworkError' });
  const stored = await ani.chat.send(chat, id, 'Hi');
  expect(await budi.chat.messages(chat)).toMatchObject([{ id, body: 'Hi', seq: stored.seq }]);
});

test('the answer to a message cannot move it to another id or chat', async () => {
  const { ani, chat } = await pair();
  const handle = async (request: Request) => {
    const answer = await (await service.handle(request)).json();
    return Response.json({ ...answer, id: 'm1', conversationId: 'c1' });
  };
  // Replaces the handler after `pair`, so signing in and creating the chat still get unaltered
  // answers.
  serveAt(BASE, { ...service, handle });
  const id = newMessageId();
  expect(await ani.chat.send(chat, id, 'Hi')).toMatchObject({ id, conversationId: chat });
});

test('refusals say how long to wait', async () => {
  const { ani } = await pair();
  for (const status of [429, 503]) {
    await service.control('/fault', { path: '/v1/conversations', status, retryAfter: 7 });
    await expect(ani.chat.list()).rejects.toMatchObject({ status, retryAfter: 7 });
  }
  // The same hint on a 500 is ignored: just the two statuses above carry a waiting time into the
  // error.
  await service.control('/fault', { path: '/v1/conversations', status: 500, retryAfter: 7 });
  const refusal = await ani.chat.list().catch((error) => error);
  expect(refusal).toMatchObject({ status: 500 });
  expect(refusal.retryAfter).toBeUndefined();
});

test('an unchanged list is the same object, until a reset', async () => {
  const { ani, budi, chat } = await pair();
  const list = await ani.chat.list();
  // `toBe` compares identity, so a caller can detect an unchanged list without looking into it.
  expect(await ani.chat.list()).toBe(list);
  await budi.chat.send(chat, newMessageId(), 'News');
  const news = await ani.chat.list();
  expect(news).not.toBe(list);
  ani.chat.reset();
  expect(await ani.chat.list()).not.toBe(news);
  // An unknown server time would count as 0 and fail this by a wide margin.
  expect(Math.abs((ani.chat.serverNow() ?? 0) - Date.now())).toBeLessThan(2000);
});

test('the stream tells what to read again, until the server closes it', async () => {
  const { ani, budi, chat } = await pair();
  const events: StreamEvent[] = [];
  // Not awaited yet: the promise settles when the server ends the stream.
  const ended = ani.chat.stream((event) => events.push(event));
  await vi.waitFor(() => expect(events[0]).toBe('ready_history'));
  await budi.chat.typing(chat, true);
  await budi.chat.send(chat, newMessageId(), 'Hi');
  await vi.waitFor(() => expect(events).toContainEqual({ type: 'conv', conv: chat }));
  expect(events).toContainEqual(expect.objectContaining({ type: 'typing', conv: chat, on: true }));
  await service.control('/stream', { do: 'bye' });
  await ended;

  await service.control('/stream', {
    do: 'refuse',
    user: 'ani@example.org',
    status: 503,
    retryAfter: 9,
  });
  await expect(ani.chat.stream(() => {})).rejects.toMatchObject({ status: 503, retryAfter: 9 });
});

test('maintenance shows from any answer and ends with any answer', async () => {
  const { ani } = await pair();
  // `setTimeout` is left real; the fake interval lets the test jump to the next probe.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  await service.control('/maintenance', { on: true, text: 'Back at 10' });
  // While this is in force, a 503 still rejects but does not switch maintenance on. Calling `heed`
  // ends the exception.
  const heed = ignoreMaintenanceOf(`${BASE}/`);
  await expect(ani.chat.list()).rejects.toMatchObject({ status: 503 });
  expect(getMaintenance().on).toBe(false);
  heed();

  await expect(ani.chat.list()).rejects.toMatchObject({ status: 503 });
  expect(getMaintenance()).toEqual({ on: true, notice: 'Back at 10' });
  const probes = async () =>
    ((await service.control('/log')) as { path: string }[]).filter(
      ({ path }) => path === '/v1/auth/channels',
    ).length;
  // Two simultaneous checks and a later one add up to a single probe.
  await Promise.all([checkMaintenance(), checkMaintenance()]);
  await checkMaintenance();
  expect(await probes()).toBe(1);

  await service.control('/maintenance', { on: false });
  await vi.advanceTimersByTimeAsync(15_000);
  await vi.waitFor(() => expect(getMaintenance()).toEqual({ on: false, notice: '' }));
  await ani.chat.list();
  expect(await probes()).toBe(2);
  // No interval may remain once maintenance is over.
  expect(vi.getTimerCount()).toBe(0);
});
