/*
 * Follows a public form from publishing to removal, with visitors who aren't signed in and with
 * three members of the space. Each test calls publishForm, which starts a service, seeds a space,
 * posts a form into it and publishes that form. It hands back the clients, the addresses and two
 * helpers that act as a visitor. The first test covers what a visitor can do while the link is
 * open, closed and deleted; the second covers which members may publish, read and manage.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createForm } from '#/spaces/core/ops/builders';
import { postOps, seedSpace } from '#test/spaceSeed';
import { createService } from '../handler';
import { signIn, type TestClient } from '../testClient';

/**
 * Serves as the form itself, as the body of the publish request and as what a visitor should get
 * back.
 */
const content = { title: 'Picnic', fields: [{ id: 'q1', kind: 'text' as const, label: 'Name' }] };

/** Ani owns the space, Budi makes and publishes the form, and Cici is an admin. */
async function publishForm() {
  const service = createService();
  // Registered before the setup goes on, so the service is closed even if a later step fails.
  onTestFinished(() => service.close());
  const ani = await signIn(service, { name: 'Ani' });
  const budi = await signIn(service, { name: 'Budi' });
  const cici = await signIn(service, { name: 'Cici' });
  const id = await seedSpace(ani, {
    type: 'form',
    members: { [budi.id]: 'editor', [cici.id]: 'admin' },
  });
  const form = createForm(content);
  // The editor posts the form himself, which makes him its maker; the publish request below
  // depends on that.
  await postOps(budi, id, [form]);
  const space = `/v1/spaces/${id}`;
  const publish = `POST ${space}/forms/${form.id}/public`;
  const { token } = await budi.get(publish, content);
  const link = `/v1/public-forms/${token}`;
  // Calls the service without a client, and so without a session, as an outside visitor would.
  const visit = (path: string, init?: RequestInit) =>
    service.handle(new Request(`http://127.0.0.1${link}${path}`, init));
  const answer = async (answers: unknown) =>
    (await visit('/responses', { method: 'POST', body: JSON.stringify({ answers }) })).status;
  return { ani, budi, cici, space, publish, token, link, visit, answer };
}

const status = async (who: TestClient, address: string, body?: object) =>
  (await who.ask(address, body)).status;

test('anyone answers while the link is open, and taking it back deletes the answers', async () => {
  const { budi, publish, token, link, visit, answer } = await publishForm();
  expect(await (await visit('')).json()).toEqual({ ...content, closed: false });
  expect(await answer({ q1: 'Dedi' })).toBe(204);
  // In turn: an unknown field, two values that aren't text, a text of 4001 characters, and a list
  // in place of the answers.
  for (const malformed of [{ q2: 'x' }, { q1: {} }, { q1: [1] }, { q1: 'x'.repeat(4001) }, []])
    expect(await answer(malformed)).toBe(400);
  await budi.get(`PUT ${link}`, { closed: true });
  expect(await answer({ q1: 'Eka' })).toBe(409);
  // Publishing again returns the existing link with its token and leaves it closed. The count of 1
  // shows that neither the malformed answers nor the late one were stored.
  expect(await budi.get(publish, content)).toMatchObject({ token, responses: 1, closed: true });
  expect((await budi.get(`GET ${link}/responses`)).responses).toMatchObject([
    { answers: { q1: 'Dedi' } },
  ]);

  await budi.get(`DELETE ${link}`);
  // A deleted link is not found, where a closed one answered 409.
  expect([(await visit('')).status, await answer({})]).toEqual([404, 404]);
  // Publishing after the deletion starts over: a new token, so the old address stays dead, and no
  // answers carried along.
  const again = await budi.get(publish, content);
  expect([again.token === token, again.responses]).toEqual([false, 0]);
});

test('only the maker publishes, and only the maker and the owner read or manage', async () => {
  const { ani, budi, cici, space, publish, link, visit } = await publishForm();
  const listed = async (who: TestClient) =>
    (await who.get(`GET ${space}/public-forms`)).forms.length;
  // An admin who didn't make the form gets an empty list instead of a refusal.
  expect([await listed(ani), await listed(budi), await listed(cici)]).toEqual([1, 1, 0]);
  // Owning the space lets her read and manage the form, but not publish one that she didn't make.
  expect(await status(ani, publish, content)).toBe(403);
  // The address that takes a visitor's answers by POST doesn't let a visitor read them.
  expect((await visit('/responses')).status).toBe(401);
  expect(await status(cici, `GET ${link}/responses`)).toBe(403);
  expect(await status(cici, `PUT ${link}`, { closed: true })).toBe(403);
  expect(await status(cici, `DELETE ${link}`)).toBe(403);

  // Leaving the space costs the maker his access, but the form and its answers remain for the
  // owner.
  await ani.get(`DELETE ${space}/members/${budi.id}`);
  expect(await status(budi, `GET ${link}/responses`)).toBe(403);
  expect(await status(ani, `GET ${link}/responses`)).toBe(200);
  // Deleting the space ends the public link too, with no separate request for the form.
  await ani.get(`DELETE ${space}`);
  expect((await visit('')).status).toBe(404);
});
