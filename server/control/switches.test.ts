/*
 * Checks the test switches, cross-origin headers and scripted people by using a whole service the
 * way a client does. A test sets a switch through the control interface, then sends ordinary
 * requests and looks at what comes back. Each test creates its own service, so no fault, account
 * or log entry carries over. The last test puts real HTTP servers in front of the service, because
 * cut connections and the `Origin` check depend on them.
 */
import { expect, test, vi } from 'vitest';
import { createService } from '../handler';
import { listen, listenForSwitches } from '../node';
import { ask, messageId, signIn } from '../testClient';

test('a request with a lost response is still processed; delays and refusals apply as often as set', async () => {
  const service = createService();
  const ani = await signIn(service);
  const group = { kind: 'group', memberIds: [], title: 'Notes' };
  const { id } = await ani.get('POST /v1/conversations', group);
  const messages = `/v1/conversations/${id}/messages`;
  const path = '/v1/conversations/*/messages';
  const message = { id: messageId(), body: 'lost' };
  // `method` limits the fault to POST, so the GET below isn't lost and can show that the message
  // was stored.
  await service.control('/fault', { method: 'POST', path, times: 1, lose: true });
  await expect(ani.ask(`POST ${messages}`, message)).rejects.toThrow(TypeError);
  expect((await ani.get(`GET ${messages}`)).messages).toMatchObject([{ body: 'lost' }]);
  // The retry repeats the message id. It gets `seq` 1, the number of the stored message, so no
  // duplicate is made.
  expect(await ani.get(`POST ${messages}`, message)).toMatchObject({ seq: 1 });

  // This fault names no method, so GET requests use it up: of three tries, two get 429 and the
  // third gets 200.
  await service.control('/fault', { path, times: 2, status: 429, code: 'busy', retryAfter: 7 });
  const replies = [];
  for (let tries = 0; tries < 3; tries++) replies.push(await ani.ask(`GET ${messages}`));
  expect(replies.map((one) => one.status)).toEqual([429, 429, 200]);
  expect(replies[0]?.headers.get('Retry-After')).toBe('7');

  // The delay is far longer than the 10 ms after which the client gives up, so the abort must end
  // the wait.
  await service.control('/fault', { path, times: 1, delayMs: 60_000 });
  const giveUp = AbortSignal.timeout(10);
  const url = `http://localhost${messages}`;
  const slow = service.handle(new Request(url, { signal: giveUp }));
  await expect(slow).rejects.toMatchObject({ name: 'TimeoutError' });

  const log = (await service.control('/log')) as { path: string; body?: object; status?: number }[];
  // Keeps only the two POST requests, since the GET requests have no body. The lost one has no
  // status in the log.
  const posts = log.filter((one) => one.path === messages && one.body);
  expect(posts.map((one) => one.status)).toEqual([undefined, 200]);
  // `loggedBody` masks the field `code`, so the sign-in code must not show up. The word boundaries
  // avoid a match inside a longer number.
  expect(JSON.stringify(log)).not.toMatch(/\b123456\b/);
});

test('from another address a browser may send and read what the client needs', async () => {
  const service = createService({ crossOrigin: true });
  const preflight = await ask(service, 'OPTIONS /v1/conversations');
  expect([preflight.status, preflight.headers.get('Access-Control-Allow-Headers')]).toEqual([
    204,
    expect.stringContaining('X-Device'),
  ]);
  const refused = await ask(service, 'GET /v1/me');
  // A page can read `Retry-After` only if it is exposed, and this must hold for refusals too.
  expect(refused.headers.get('Access-Control-Expose-Headers')).toContain('Retry-After');
});

test('maintenance refuses everything until it is over; streams can be cut and refused', async () => {
  const service = createService();
  const ani = await signIn(service);
  const stream = await ani.events();
  // Takes `ready` off the stream, so that the later `next` meets the cut connection.
  await stream.next();
  await service.control('/maintenance', { on: true, text: 'Kembali pukul 9 ☕' });
  const reply = await ask(service, 'GET /v1/auth/channels');
  expect([reply.status, reply.body.error.code]).toEqual([503, 'maintenance']);
  // Header values can't hold characters such as ☕, so the notice travels percent-encoded.
  expect(decodeURIComponent(reply.headers.get('X-Quelmor-Maintenance') ?? '')).toBe(
    'n=Kembali pukul 9 ☕',
  );
  await service.control('/maintenance', { on: false });
  expect((await ask(service, 'GET /v1/auth/channels')).status).toBe(200);

  await service.control('/stream', { user: ani.id, do: 'drop' });
  await expect(stream.next()).rejects.toThrow('connection lost');
  // Without `times`, the refusal applies once: the first attempt fails and the second opens.
  await service.control('/stream', { do: 'refuse', status: 429, retryAfter: 3 });
  await expect(ani.events()).rejects.toThrow('429');
  await expect(ani.events()).resolves.toBeDefined();
});

test('a scripted person reads, types for a second and answers, but never another scripted one', async () => {
  const service = createService();
  const { people } = (await service.control('/reset', {
    people: [
      { name: 'Ayu', username: 'ayu_lestari', auto: true },
      { name: 'Daniel', username: 'daniel_c', auto: true },
    ],
  })) as { people: { id: string }[] };
  const ani = await signIn(service, { name: 'Ani' });
  const memberIds = people.map((one) => one.id);
  const group = { kind: 'group', memberIds, title: 'Kopi' };
  const { id } = await ani.get('POST /v1/conversations', group);
  await ani.get(`POST /v1/conversations/${id}/messages`, { id: messageId(), body: 'Halo semua' });
  // Runs the timers of the automatic replies without a real wait.
  await service.clock.advance(60_000);
  const { messages } = await ani.get(`GET /v1/conversations/${id}/messages`);
  expect(messages.length).toBeGreaterThan(1);
  // Ani's message and at most one reply from each of two people make 3. A fourth would mean that
  // they answer each other.
  expect(messages.length).toBeLessThan(4);

  // No `chat` is given, so `to` leads to a direct chat with Ani. It is then listed ahead of the
  // group.
  const said = { id: 'ayu_lestari', do: 'say', to: ani.id, text: 'Pssst' };
  await service.control('/person', said);
  const { conversations } = await ani.get('GET /v1/conversations');
  expect(conversations[0]).toMatchObject({ kind: 'direct', unread: 1, last: { body: 'Pssst' } });
});

test('over real HTTP, streams are unbuffered, a lost response cuts the connection, and web pages cannot use the switches', async () => {
  const service = createService();
  const web = await listen(service);
  const switches = await listenForSwitches(service);
  // Gives the test client the same `handle` as a service, but sends each request to the real port
  // with its method, headers and body.
  const handle = (request: Request) => {
    const { pathname, search } = new URL(request.url);
    return fetch(new Request(`http://127.0.0.1:${web.port}${pathname}${search}`, request));
  };
  const control = (path: string, body: object, headers = {}) =>
    fetch(`http://127.0.0.1:${switches.port}${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    });
  try {
    const ani = await signIn({ handle }, { name: 'Ani' });
    const budi = await signIn({ handle }, { name: 'Budi' });
    const created = { kind: 'direct', memberIds: [budi.id] };
    const { id } = await ani.get('POST /v1/conversations', created);
    const stream = await budi.events();
    expect(await stream.next()).toMatchObject({ name: 'ready' });
    const media = new Uint8Array(300_000).fill(7);
    const { size } = await ani.get(`POST /v1/conversations/${id}/media?name=a.bin`, media);
    expect(size).toBe(300_000);
    await ani.get(`POST /v1/conversations/${id}/messages`, { id: messageId(), body: 'hi' });
    expect(await stream.next()).toEqual({ name: 'conv', c: id });
    await stream.close();
    // The server learns of the closed connection a little later, so this has to be polled.
    await vi.waitFor(() => expect(service.state.streams.size).toBe(0));

    await control('/fault', { path: '/v1/me', times: 1, lose: true });
    await expect(ani.ask('GET /v1/me')).rejects.toThrow(TypeError);
    expect((await ani.ask('GET /v1/me')).status).toBe(200);
    // Browsers add `Origin` to such a POST. The two accounts that remain show that the reset did
    // not run.
    expect((await control('/reset', {}, { Origin: 'http://localhost' })).status).toBe(403);
    expect(service.state.accounts.size).toBe(2);
  } finally {
    await Promise.all([web.close(), switches.close()]);
    service.close();
  }
});
