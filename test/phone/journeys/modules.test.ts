/*
 * Both journeys fill a space through requests to the service and then work on its modules through
 * the screen. The first goes from the dashboard as a linked group sees it to the owner's editor,
 * and ends by reading the layout back from the service. The second installs a module, submits an
 * entry and creates a webhook key in two different places. Seeding comes before the first press,
 * so the screens find their data when they open.
 */
import { expect, test } from 'vitest';
import { seedLinkedGroup, seedOutlets } from '../../moduleSeed';
import { createWorld } from '../world';

test('a shared dashboard draws every kind of block, and its owner edits it', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  // The seeding helpers expect an object with a "get" function; here it is the signed-in phone's
  // own request function, so everything is created as Ani.
  const owner = { get: ani.request };
  const { id: spaceId } = await ani.request('POST /v1/spaces', { type: 'notes', title: 'Office' });
  const groupId = await seedLinkedGroup(owner, spaceId, [(await world.addUser('Budi')).id]);
  // The result is the module's path, which is why it can follow a method name directly in the
  // requests below.
  const module = await seedOutlets(owner, spaceId, 2);
  // This ties the module to the group; the steps on the "Team" chat that follow rely on it.
  await ani.request(`PUT ${module}/group-view`, { groupId });

  await ani.press(/^Team/);
  await ani.press('Outlets');
  await ani.press('All time');
  await ani.see('610,001');
  await ani.press(/^Shop · 120,000.5/);
  await ani.press('Use as dashboard filter');
  // After filtering, the shop is the whole of what is shown, so its own 120,000.5 amounts to
  // 100.0%.
  await ani.see('Shop · 120,000.5 · 100.0%');
  await ani.press('Export CSV');
  await ani.waitFor(() => ani.calls('ExpoSharing.shareAsync').length === 1);
  await ani.back();

  await ani.press('Conversation menu');
  await ani.press('Spaces');
  await ani.press('Configure Outlets');
  await ani.press('Edit dashboard');
  await ani.press('Edit source');
  await ani.see('Apply to preview');
  // The drag goes far beyond any possible width, so the room has to stop at 1 instead of reaching
  // zero or a negative width.
  await ani.drag('Resize room', { dx: -1000 });
  await ani.see('Width · 1');
  await ani.press('Save layout');
  await ani.see('Export CSV');
  // The layout is read from the service, so a change that was merely drawn on the phone would not
  // pass. The array also demands exactly one room, while fields other than the width are ignored.
  expect((await ani.request(`GET ${module}`)).dashboardLayout.rooms).toMatchObject([{ width: 1 }]);
});

test('a module is installed and filled, and both webhooks give a key', async () => {
  const ani = await createWorld().signUp('Ani');
  const { id } = await ani.request('POST /v1/spaces', { type: 'ledger', title: 'Shop' });
  const f = { name: 'Till', kind: 'cash', currency: 'IDR', openingBalance: 0 };
  // The operation travels as a string inside the message, so it is serialized here once by itself.
  // The account it creates is the "Till" that is picked later as the webhook's default.
  const body = JSON.stringify({ v: 1, t: 'put', e: 'account', id: 'till-account', f });
  await ani.request(`POST /v1/conversations/${id}/messages`, { id: 'first', kind: 'op', body });
  await ani.press('Spaces');
  await ani.press(/^Shop/);
  await ani.press('Space menu');
  await ani.press('Manage modules');
  await ani.press(/^Daily sales/);
  await ani.press('Customize fields');
  await ani.press('Activate');
  // The amount is typed with a decimal comma and shown with a decimal point: "1500,25" has to
  // become 1,500.25, not 150,025.
  await ani.type('Revenue · Required', '1500,25');
  await ani.press('Online');
  await ani.press('Submit');
  await ani.see('1,500.25');
  await ani.press('Integrations');
  await ani.press('Map original JSON');
  await ani.press('Create webhook key');
  await ani.see('Copy key');
  // Back is ignored until the change has been read again; this press waits for that moment.
  await ani.press('Reload');
  await ani.back();
  await ani.see('Installed modules');
  await ani.back();

  // The ledger's webhook is reached from the space menu and needs a default account, unlike the
  // module's webhook above.
  await ani.press('Space menu');
  await ani.press('Ledger webhook');
  await ani.press(/^Default account/);
  await ani.press(/^Till/);
  await ani.press('Save settings');
  await ani.press('Open connection');
  await ani.press('Create webhook key');
  await ani.see('Copy key');
  await ani.press('History');
  // Creating a key is not a delivery, so the history must still be empty.
  await ani.see('No deliveries recorded yet.');
});
