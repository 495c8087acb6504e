/*
 * Runs the module routes from request to answer, with a new service for each test, low limits and
 * three signed-in clients. The first client owns the space and the other two are its admins, which
 * lets a test tell a role in the space from a role on a module. The install helper returns a
 * module's address for further requests to build on, and outcome reduces an answer to its error
 * code or 'ok'. Steps within a test rely on the state that earlier steps left, so their order
 * matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createService, type Service } from '../../handler';
import { type Json, signIn, type TestClient } from '../../testClient';

let service: Service;
let ani: TestClient;
let budi: TestClient;
let cici: TestClient;
let space: string;

beforeEach(async () => {
  // Limits this low let a test fill a space or a module with a few requests.
  service = createService({ limits: { spaceModules: 2, moduleEntries: 3 } });
  ani = await signIn(service, { name: 'Ani' });
  budi = await signIn(service, { name: 'Budi' });
  cici = await signIn(service, { name: 'Cici' });
  space = `/v1/spaces/${(await ani.get('POST /v1/spaces', { title: 'Home', type: 'notes' })).id}`;
  await ani.get(`POST ${space}/members`, { userIds: [budi.id, cici.id], role: 'admin' });
});
afterEach(() => service.close());

/**
 * Gives success a value of its own, so that several outcomes can be compared in one array.
 */
const outcome = async (who: TestClient, address: string, body?: object) =>
  (await who.ask(address, body)).body.error?.code ?? 'ok';

/**
 * By default this is an approval without fields, whose entries carry a plain body. Whatever the
 * test sends overrides these defaults.
 */
async function install(sent: object = {}) {
  const form = { kind: 'approval', title: 'Leave', prompt: 'When?', ...sent };
  return `${space}/modules/${(await ani.get(`POST ${space}/modules`, form)).id}`;
}

test('roles decide who reads, submits and reviews', async () => {
  const module = await install();
  const submit = (who: TestClient, id: string) =>
    outcome(who, `PUT ${module}/entries/${id}`, { body: id });
  const approve = (who: TestClient, id: string) =>
    outcome(who, `PATCH ${module}/entries/${id}`, { status: 'approved' });
  const seenBy = async (who: TestClient) =>
    (await who.get(`GET ${module}`)).entries.map(({ id, status }: Json) => `${id} ${status}`);

  // An admin of the space has no access to a module without a grant, and can't grant it to himself
  // either.
  expect(await outcome(budi, `GET ${module}`)).toBe('forbidden');
  expect(await outcome(budi, `PUT ${module}/grants/${budi.id}`, { role: 'viewer' })).toBe(
    'forbidden',
  );
  await ani.get(`PUT ${module}/grants/${budi.id}`, { role: 'submitter' });
  await ani.get(`PUT ${module}/grants/${cici.id}`, { role: 'reviewer' });
  // A reviewer decides on entries but doesn't submit them, while the owner may do both.
  expect([await submit(ani, 'a'), await submit(budi, 'b'), await submit(cici, 'c')]).toEqual([
    'ok',
    'ok',
    'forbidden',
  ]);
  // The owner fails here as the author of the entry, and the submitter for lack of the reviewer's
  // role.
  expect([await approve(ani, 'a'), await approve(budi, 'a')]).toEqual(['forbidden', 'forbidden']);
  expect([await approve(cici, 'b'), await approve(ani, 'b')]).toEqual(['ok', 'module_conflict']);
  // Entries come newest first. The reviewer sees both, and the submitter only his own.
  expect(await seenBy(cici)).toEqual(['b approved', 'a pending']);
  expect(await seenBy(budi)).toEqual(['b approved']);
  expect(await cici.get(`GET ${module}`)).not.toHaveProperty('grants');

  await ani.get(`PATCH ${module}`, { state: 'paused' });
  expect(await submit(budi, 'd')).toBe('module_inactive');
  // Pausing stops new entries but isn't enough to delete the old ones; that takes a detached
  // module.
  expect(await outcome(ani, `DELETE ${module}/entries`)).toBe('module_conflict');
  await ani.get(`PATCH ${module}`, { state: 'detached' });
  // Detaching removed this reviewer's grant, while the owner can still clear and read the module.
  expect(await outcome(cici, `GET ${module}`)).toBe('forbidden');
  await ani.get(`DELETE ${module}/entries`);
  expect(await seenBy(ani)).toEqual([]);
});

test('answers are cleaned, and a repeated install or entry counts once', async () => {
  // These ids are also names on Object.prototype, so code that looks answers up in a plain object
  // would find or lose the wrong thing.
  const fields = [
    { id: '__proto__', label: 'Sum', kind: 'number', required: true },
    { id: 'constructor', label: 'Day', kind: 'date', required: false },
  ];
  const module = await install({ fields, installKey: 'k' });
  // The same install key gives back the first module, so the client can repeat an install.
  expect(await install({ fields, installKey: 'k' })).toBe(module);
  // The answers are written as JSON text because JSON.parse makes "__proto__" an ordinary key,
  // whereas an object literal would set the prototype.
  const submit = (id: string, answers: string) =>
    outcome(ani, `PUT ${module}/entries/${id}`, { answers: JSON.parse(answers) });

  expect(await submit('a', '{"__proto__":" 12,5 ","constructor":""}')).toBe('ok');
  // Both spellings clean to "12.5" and the empty date is dropped, so this is a repeat and not a
  // conflict.
  expect(await submit('a', '{"__proto__":"12.5"}')).toBe('ok');
  expect(await submit('a', '{"__proto__":"13"}')).toBe('module_conflict');
  // In turn: the required answer is absent, an id belongs to no field, and the date doesn't exist.
  for (const bad of [
    '{}',
    '{"__proto__":"1","x":"1"}',
    '{"__proto__":"1","constructor":"2023-02-30"}',
  ]) {
    expect(await submit('b', bad)).toBe('invalid_request');
  }
  // Comparing the serialized text shows that "__proto__" was stored and returned as a key of its
  // own.
  expect(
    JSON.stringify((await ani.get(`GET ${module}`)).entries.map((one: Json) => one.answers)),
  ).toBe('[{"__proto__":"12.5"}]');
  const more = [];
  // Entry 'a' already counts, and the refused tries for 'b' left nothing behind, so 'b' and 'c'
  // reach the limit of 3 and 'd' is refused.
  for (const id of 'bcd') more.push(await submit(id, '{"__proto__":"1"}'));
  expect(more).toEqual(['ok', 'ok', 'module_full']);
});

test('a group reads a module for as long as it is linked', async () => {
  const module = await install();
  const group = { kind: 'group', title: 'Team', memberIds: [budi.id] };
  const { id: groupId } = await ani.get('POST /v1/conversations', group);
  const listed = async (query = '') =>
    (await budi.get(`GET /v1/conversations/${groupId}/dashboards${query}`)).dashboards.length;
  // A group must be linked to the space before a module can be shown to it.
  expect(await outcome(ani, `PUT ${module}/group-view`, { groupId })).toBe('not_found');
  await ani.get(`POST ${space}/links`, { groupId, memberRole: 'viewer' });
  await ani.get(`PUT ${module}/group-view`, { groupId });
  // This client has no grant here; the role of viewer comes from membership of the group.
  expect([(await budi.get(`GET ${module}`)).role, await listed()]).toEqual(['viewer', 1]);
  expect(await outcome(cici, `GET ${module}`)).toBe('forbidden');

  await ani.get(`PUT ${module}/group-shortcut`, { groupId, visible: false });
  // Hiding the shortcut shortens the group's default list but takes no access away, so the view
  // "spaces" still has the module.
  expect([await listed(), await listed('?view=spaces')]).toEqual([0, 1]);
  await ani.get(`DELETE ${space}/links/${groupId}`);
  // Removing the link is enough to end the group's access, without a change to the module.
  expect(await outcome(budi, `GET ${module}`)).toBe('forbidden');
});

test('an older package is offered its next version; the installations are limited', async () => {
  const module = await install({ kind: 'form', catalogId: 'daily-sales-1' });
  const { upgrade } = await ani.get(`GET ${module}`);
  await ani.get(`POST ${module}/upgrade`, { catalogId: upgrade.catalogId });
  const upgraded = await ani.get(`GET ${module}`);
  // After the upgrade nothing newer is offered, and the added field comes last.
  expect([upgraded.upgrade, upgraded.packageVersion, upgraded.fields.at(-1).id]).toEqual([
    undefined,
    '2.0',
    'day',
  ]);

  // Together with the upgraded package this makes two modules, the limit set above.
  await install();
  expect(
    await outcome(ani, `POST ${space}/modules`, { kind: 'form', title: 'a', prompt: 'b' }),
  ).toBe('space_modules_full');
});
