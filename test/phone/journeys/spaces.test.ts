/*
 * These journeys cover spaces from three sides: editing notes with and without a connection,
 * turning a message into a task with a reminder, and how little of a list is drawn again after a
 * change. The first two work through the screen and change the phone's network, window and
 * permissions on the way. The third writes operations through the service, so that the changes
 * reach the open list from outside, and counts the rows that render until each change is visible.
 */
import { expect, test } from 'vitest';
import { messageId } from '#server/testClient';
import type { Phone } from '../harness/phone';
import { network } from '../native/fetch';
import { notifications } from '../native/notifications';
import { createWorld } from '../world';

test('a space is made, and keeps a note that is left by the back button', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Lunch?');
  await ani.press('Spaces');
  await ani.press('New Space');
  await ani.type('Space name', 'Trip');
  await ani.press('Create Space');

  await ani.press('New note');
  await ani.type('Title', 'Packing');
  await ani.press('Add item');
  await ani.type('Text of the item', 'Tent');
  // Pressing the item ticks it, which is why the summaries below say "1 of 1 done".
  await ani.press('Tent');
  await ani.press('Item options');
  await ani.see('Move up');
  await ani.press('Teal');
  await ani.press('Share note');
  await ani.press('Budi');
  await ani.press('Send to Budi');
  await ani.seeNo('Share to chat');
  // The phone goes offline before the text is typed, so leaving the note has to keep the text
  // locally until it can be sent.
  ani.native(network).isOnline = false;
  await ani.type('Write a note', 'By Friday');
  await ani.back();
  await ani.see('Packing, By Friday, 1 of 1 done');
  await ani.see(/waiting to send, no connection/);
  ani.setWindow({ width: 740, height: 360 });
  // In a window 360 high, a keyboard of 200 leaves 160 for the search field and the list.
  ani.showKeyboard(200);
  await ani.type('Search notes', 'pack');
  ani.hideKeyboard();
  ani.setWindow({ width: 360, height: 740 });
  // This attempt is made while still offline. The note goes out once the network is back, without
  // another press.
  await ani.press('Try again');
  ani.native(network).isOnline = true;
  await ani.seeNo(/waiting to send/);

  await ani.press('About the Space Trip');
  await ani.press('Link to a group');
  // The chat with Budi is no group, so there is nothing to offer.
  await ani.see(/^There is no group to link/);
  await ani.back();
  await ani.press('Members');
  await ani.press('Add people');
  // Budi is picked in the wide window and added in the narrow one, so the selection has to survive
  // the rotation.
  ani.setWindow({ width: 740, height: 360 });
  await ani.press('Budi');
  ani.setWindow({ width: 360, height: 740 });
  await ani.press('Add');
  await ani.see('Change role · Budi');

  await ani.restart();
  await ani.press('Spaces');
  await ani.press(/^Trip, .*2 members/);
  await ani.see('Packing, By Friday, 1 of 1 done');
});

test('a task from a message asks for notifications, and its reminder opens the space and ends with it', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const phone = ani.native(notifications);
  // The user has not been asked yet, so the reminder can be scheduled only if creating the task
  // leads to the permission.
  phone.permission = 'undetermined';
  await world.say(await world.addUser('Budi'), ani, 'Water the plants');
  await ani.press(/^Budi, Water/);
  await ani.longPress(/^Water/);
  await ani.press('Make a task');
  await ani.press('Tomorrow');
  ani.back();
  await ani.see('Discard changes?');
  await ani.press('Cancel');
  await ani.press('Create task');
  await ani.waitFor(() => phone.scheduled.size === 1);
  // The reminder is handed to the system without the text of the task, which came from a private
  // message.
  expect(JSON.stringify([...phone.scheduled.values()])).not.toContain('plants');

  const [request] = phone.scheduled.values();
  // Emits the event of a tapped notification with the request that the app itself scheduled, so
  // the app must find the space from its own data.
  ani.host().emit('ExpoNotificationsEmitter', 'onDidReceiveNotificationResponse', {
    notification: { request },
  });
  await ani.press('Tasks (1)');
  await ani.press('Water the plants, Tomorrow');
  await ani.see('Assigned to: Nobody');
  await ani.back();
  await ani.press('Space menu');
  await ani.press('Delete Space');
  await ani.see('Delete the Space "My tasks"?');
  await ani.press('Delete Space');
  await ani.see('No Spaces yet');
  // Deleting the space has to cancel the reminder too; otherwise it would point to a task that is
  // gone.
  await ani.waitFor(() => phone.scheduled.size === 0);
});

test('a change in a space renders only the notes that it changes', async () => {
  const world = createWorld();
  let renderedBy!: ReturnType<Phone['countCellRenders']>;
  const ani = await world.signUp('Ani', {
    // The counter needs the phone before sign-up has finished, so it is taken here and kept in the
    // outer variable.
    prepare(phone) {
      renderedBy = phone.countCellRenders();
    },
  });
  const space = await ani.request('POST /v1/spaces', { title: 'Trip', type: 'notes' });
  // Writes one entity as an operation. A new message id for each call keeps two changes from
  // counting as the same message.
  const put = (e: string, id: string, f: object) =>
    ani.request(`POST /v1/conversations/${space.id}/messages`, {
      ...{ id: messageId(), kind: 'op' },
      body: JSON.stringify({ v: 1, t: 'put', e, id, f }),
    });
  // "Packing" stays on top: it is the newest, and in the same millisecond the smallest id comes first.
  for (const title of ['Tickets', 'Route', 'Packing'])
    await put('note', `note-${title}`, { title });
  await ani.press('Spaces');
  await ani.press(/^Trip/);
  await ani.see('Packing');

  /** The rows that render until the change shows. */
  const renderedUntil = (shown: string, ...change: Parameters<typeof put>) =>
    renderedBy(async () => {
      await put(...change);
      // Counting ends when the expected text is visible, so the text must be one that this change
      // alone brings about.
      await ani.see(shown);
    });
  const task = { title: 'Book the train', done: false };
  // A new task changes the number on the tab, so no row of the notes may render.
  expect(await renderedUntil('Tasks (1)', 'task', 'new-task', task)).toEqual([]);
  const item = { noteId: 'note-Packing', text: 'Socks', pos: 1, done: false };
  const withItem = 'Packing, Socks, 0 of 1 done';
  // The item belongs to one note, and the rows of "Tickets" and "Route" must stay untouched.
  expect(await renderedUntil(withItem, 'item', 'new-item', item)).toEqual(['note-Packing']);
  const pin = { pinned: true };
  // The note is already on top, so pinning changes its label but not the order; the other rows
  // have no reason to render.
  expect(await renderedUntil(`${withItem}, Pinned`, 'note', 'note-Packing', pin)).toEqual([
    'note-Packing',
  ]);
});
