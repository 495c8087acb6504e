/*
 * Drives the service through requests from four signed-in clients and checks who may do what in a
 * space, what its log keeps and how its members are worked out. `makeSpace` returns helpers bound
 * to one new space, which Ani owns at first. `outcome` reduces a reply to its refusal code and
 * `roster` reduces the member list to short strings, so a test can compare several steps at once.
 * Within a test the steps build on each other and their order matters, while a new service for
 * each test keeps them apart.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createService, type Service } from '../handler';
import { type Json, messageId, signIn, type TestClient } from '../testClient';

let service: Service;
let ani: TestClient;
let budi: TestClient;
let cici: TestClient;
let dedi: TestClient;

beforeEach(async () => {
  // Three places make a space full with the owner and two others, so the fourth client is enough
  // to test overflow.
  service = createService({ limits: { spaceMembers: 3 } });
  ani = await signIn(service, { name: 'Ani' });
  budi = await signIn(service, { name: 'Budi' });
  cici = await signIn(service, { name: 'Cici' });
  dedi = await signIn(service, { name: 'Dedi' });
});
afterEach(() => service.close());

/** The refusal's code, or "ok". */
const outcome = async (who: TestClient, address: string, body?: object) =>
  (await who.ask(address, body)).body.error?.code ?? 'ok';

async function makeSpace(type = 'notes') {
  const { id } = await ani.get('POST /v1/spaces', { title: 'Home', type });
  const [space, chat] = [`/v1/spaces/${id}`, `/v1/conversations/${id}`];
  return {
    id,
    space,
    chat,
    add: (who: TestClient, role: string, by = ani) =>
      outcome(by, `POST ${space}/members`, { userIds: [who.id], role }),
    write: (who: TestClient, op: object) =>
      outcome(who, `POST ${chat}/messages`, {
        id: messageId(),
        kind: 'op',
        body: JSON.stringify({ v: 1, ...op }),
      }),
    // Lists members first, then excluded people, and adds the `noRoom` count at the end only when
    // it isn't zero.
    async roster(who = ani) {
      const { members, excluded, noRoom } = await who.get(`GET ${space}/members`);
      const people = members.map(({ name, role, source }: Json) => `${name} ${role} ${source}`);
      return [
        ...people,
        ...excluded.map(({ name }: Json) => `${name} excluded`),
        ...(noRoom ? [noRoom] : []),
      ];
    },
  };
}

const makeGroup = async (...others: TestClient[]): Promise<string> =>
  (
    await ani.get('POST /v1/conversations', {
      kind: 'group',
      title: 'Family',
      memberIds: others.map(({ id }) => id),
    })
  ).id;

test('each role sends only its own kinds of operation', async () => {
  const { add, write, chat } = await makeSpace('form');
  await add(budi, 'editor');
  await add(cici, 'viewer');
  const ops = [{ t: 'snapshot' }, { t: 'put', e: 'form' }, { t: 'del', e: 'response' }];
  const results = (who: TestClient) => Promise.all(ops.map((op) => write(who, op)));
  expect(await results(ani)).toEqual(['ok', 'ok', 'ok']);
  // The results follow the order of `ops`. An editor may not send a snapshot, and a viewer may
  // send only the deletion of a response.
  expect(await results(budi)).toEqual(['forbidden', 'ok', 'ok']);
  expect(await results(cici)).toEqual(['forbidden', 'forbidden', 'ok']);
  // Somebody outside the space gets the answer for a space that doesn't exist, even for an
  // operation open to viewers.
  expect(await write(dedi, ops[2]!)).toBe('not_found');
  expect(await write(ani, { t: 'move' })).toBe('invalid_op');
  expect(await write(ani, { t: 'put', f: 'x'.repeat(100_000) })).toBe('message_too_large');
  expect(await outcome(ani, `POST ${chat}/messages`, { id: messageId(), body: 'Hello' })).toBe(
    'invalid_op',
  );
});

test('the log holds only operations, and every member gets all of them for ever', async () => {
  const { add, write, space, chat } = await makeSpace();
  await add(budi, 'editor');
  // The block comes before Budi writes, so the last read by Ani proves that blocking doesn't hide
  // operations.
  await ani.get(`PUT /v1/me/blocks/${budi.id}`);
  await write(budi, { t: 'put' });
  await ani.get(`PUT ${space}`, { title: 'Renamed' });
  await ani.get(`PUT ${chat}/protect`, { on: true });
  await budi.get('DELETE /v1/me', {});
  await add(cici, 'viewer');
  const { messages } = await cici.get(`GET ${chat}/messages?after=0`);
  // The array must match in length too. Renaming, protecting, joining and the deletion of Budi's
  // account therefore left no messages, and Cici, who joined last, still gets the first operation.
  expect(messages).toMatchObject([{ kind: 'op', seq: 1, body: '{"v":1,"t":"put"}' }]);
  expect(await ani.get(`GET ${chat}/messages?after=0`)).toEqual({ messages });
  expect((await cici.get(`GET ${chat}`)).conversation).toMatchObject({
    kind: 'space',
    title: 'Renamed',
    spaceType: 'notes',
    role: 'viewer',
    unread: 0,
  });
  // These general chat actions are closed even to the owner of a space.
  for (const address of [
    `POST ${chat}/clear`,
    `DELETE ${chat}/messages/${messages[0].id}`,
    `DELETE ${chat}/members/me`,
  ]) {
    expect(await outcome(ani, address), address).toBe('forbidden');
  }
});

test('admins manage editors and viewers, and the owner hands over before leaving', async () => {
  const { add, roster, space } = await makeSpace();
  await add(budi, 'admin');
  // The calls run one after the other. An admin can't appoint another admin but can add a viewer,
  // and Cici then takes the third place, which leaves none for Dedi.
  expect([
    await add(cici, 'admin', budi),
    await add(cici, 'viewer', budi),
    await add(dedi, 'viewer'),
  ]).toEqual(['forbidden', 'ok', 'space_full']);
  expect(await outcome(budi, `DELETE ${space}/members/${ani.id}`)).toBe('forbidden');
  expect(await outcome(budi, `PUT ${space}/members/${cici.id}`, { role: 'owner' })).toBe(
    'forbidden',
  );
  expect(await outcome(ani, `DELETE ${space}/members/me`)).toBe('owner_must_transfer');
  await ani.get(`PUT ${space}/members/${cici.id}`, { role: 'owner' });
  // Handing over turns the former owner into an admin with a personal setting, which is what makes
  // leaving possible.
  expect(await roster()).toEqual(['Ani admin direct', 'Budi admin direct', 'Cici owner owner']);
  await ani.get(`DELETE ${space}/members/me`);
  expect(await outcome(ani, `GET ${space}/members`)).toBe('not_found');
});

test('a linked group gives its people places, until a personal setting says otherwise', async () => {
  const { id, roster, space } = await makeSpace();
  const groupId = await makeGroup(budi, cici);
  const group = `/v1/conversations/${groupId}`;
  const link = (who: TestClient, to: string) =>
    outcome(who, `POST ${space}/links`, { groupId: to, memberRole: 'viewer' });
  // The first group has four people including Ani, one more than fits, so linking it is refused.
  // The second has three and fits. Budi comes in through it as a viewer, who may not link groups.
  expect([
    await link(ani, await makeGroup(budi, cici, dedi)),
    await link(ani, groupId),
    await link(budi, groupId),
  ]).toEqual(['space_full', 'ok', 'forbidden']);

  // A linked group can still outgrow the space. Dedi joins the group without a refusal and is
  // counted as the 1 at the end of the roster.
  await ani.get(`POST ${group}/members`, { userIds: [dedi.id] });
  await ani.get(`PUT ${group}/members/${budi.id}`, { role: 'admin' });
  expect(await roster()).toEqual(['Ani owner owner', 'Budi admin group', 'Cici viewer group', 1]);
  expect((await dedi.get(`GET ${group}/spaces`)).spaces).toEqual([
    { id, title: 'Home', spaceType: 'notes', memberRole: 'viewer', canUnlink: false },
  ]);

  // Excluding Cici frees a place, which goes to Dedi. Budi's personal role wins over the admin
  // role from the group.
  await ani.get(`DELETE ${space}/members/${cici.id}`);
  await ani.get(`PUT ${space}/members/${budi.id}`, { role: 'editor' });
  expect(await roster()).toEqual([
    'Ani owner owner',
    'Budi editor override',
    'Dedi viewer group',
    'Cici excluded',
  ]);

  // Dedi has to leave first: people who are in keep their places, so Cici would otherwise find the
  // space full after the exclusion is lifted.
  await dedi.get(`DELETE ${group}/members/me`);
  for (const who of [budi, cici]) await ani.get(`DELETE ${space}/overrides/${who.id}`);
  expect(await roster()).toEqual(['Ani owner owner', 'Budi admin group', 'Cici viewer group']);

  expect(await outcome(cici, `DELETE ${space}/links/${groupId}`)).toBe('forbidden');
  // Budi may unlink as an admin through the group, and loses that place by doing so.
  await budi.get(`DELETE ${space}/links/${groupId}`);
  expect(await roster()).toEqual(['Ani owner owner']);
  await link(ani, groupId);
  // Deleting the group must remove its people and also the link itself.
  await ani.get(`DELETE ${group}`);
  expect([await roster(), await ani.get(`GET ${space}/links`)]).toEqual([
    ['Ani owner owner'],
    { links: [] },
  ]);
});
