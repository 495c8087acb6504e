/*
 * Covers writing, reading and finding messages in a chat, on one phone or between two. Text typed
 * on one phone passes through the local server, and the tests look for it on the other screen, in
 * the server's state or in its log. Several tests break the normal course on purpose: they restart
 * the app, recreate its activity, cut the network, turn the phone or raise the keyboard, and then
 * check that nothing written or opened is lost. The last one counts row renders instead of looking
 * at what the rows say.
 */
import { expect, test } from 'vitest';
import type { Phone } from '../harness/phone';
import { clipboard } from '../native/clipboard';
import { contacts } from '../native/contacts';
import { network } from '../native/fetch';
import { createWorld } from '../world';

async function send(phone: Phone, text: string) {
  await phone.type('Write a message', text);
  await phone.press('Send');
}

test('two phones write in plain and encrypted, and the history survives a restart', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.signUp('Budi');

  await ani.press('Contacts');
  await ani.type(/^Friend's phone/, budi.phoneNumber);
  await ani.submit(/^Friend's phone/);
  await ani.press('Budi, Start chat');
  await send(ani, 'Halo **Budi** 👋 https://example.org');
  await budi.press(/^Ani, Halo/);
  await budi.see(/^Halo Budi 👋/);
  // Holds only because Budi has the chat open; a message that merely reached his phone would not
  // count as read.
  await ani.see('Read');

  // Takes the first key of the map, which is the right chat because no other exists yet.
  const [chatId] = world.service.state.chats.keys();
  await ani.request(`PUT /v1/conversations/${chatId}/e2ee`, { on: true });
  await ani.see(/^Budi, Encrypted/);
  await budi.see(/^Ani, Encrypted/);
  await send(ani, 'Only you can read this');
  await budi.see(/^Only you can read this/);
  await send(budi, 'And only you this');
  await ani.see(/^And only you this/);
  // The plain message must be in the log, which shows that the log does record texts. Only then
  // does the absence of the others mean anything. The pattern ignores case and so covers both
  // `Only you can read this` and `And only you this`.
  const received = JSON.stringify(await world.control('/log'));
  expect(received).toContain('Halo **Budi**');
  expect(received).not.toMatch(/only you/i);

  // Budi's chat must survive the new activity, as he doesn't open it again before the next message
  // is expected in it.
  budi.setAppState('background');
  budi.recreateActivity();
  budi.setAppState('active');
  await ani.longPress(/^And only you this/);
  await ani.press('Reply');
  await send(ani, 'Still there');
  await budi.see(/Still there/);

  budi.restart();
  await budi.press(/^Ani, /);
  // The server never had this text in readable form, so after the restart it has to come from what
  // the phone itself keeps.
  await budi.see(/^Only you can read this/);
});

test('the menu, the keyboard and the back button work in a chat', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  // The zero character in the middle must not reach the clipboard, where the text is expected
  // without it.
  await world.say(await world.addUser('Budi'), ani, 'Lunch at noon?\0 Or at one?');
  await ani.press(/^Budi, Lunch/);

  await ani.longPress(/^Lunch at noon/);
  await ani.see('Reply');
  // Back closes the menu and nothing more. The next long press needs the chat to be open still.
  ani.back();
  await ani.seeNo('Reply');
  await ani.longPress(/^Lunch at noon/);
  await ani.press(/^Copy/);
  await ani.waitFor(() => ani.native(clipboard).text === 'Lunch at noon? Or at one?');

  const composer = await ani.see('Write a message');
  // Adds up the bottom padding of everything around the field, with a missing one as 0. It doesn't
  // matter which ancestor makes room for the keyboard: a height of 300 has to show up in the sum,
  // and less than 100 may remain once it is hidden.
  const spaceBelow = () =>
    composer.ancestors.reduce((sum, { style }) => sum + Number(style.paddingBottom ?? 0), 0);
  ani.showKeyboard(300);
  await ani.waitFor(() => spaceBelow() >= 300);
  ani.hideKeyboard();
  await ani.waitFor(() => spaceBelow() < 100);

  ani.back();
  await ani.seeNo('Write a message');
  await ani.press('Settings');
  await ani.see('Appearance & language');
});

test('a phone held sideways has room for the first steps, and its keyboard covers no field', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  // Of a height of 360, a keyboard of 200 leaves 160, too little for the search and the reply
  // beside each other.
  ani.setWindow({ width: 740, height: 360, fontScale: 1 });
  await ani.see('Invite friends');
  await ani.seeNo('Search people or groups');
  await world.say(await world.addUser('Budi'), ani, 'Lunch?');
  await ani.see('Search people or groups');
  await ani.press('Contacts');
  await ani.press('New group');
  ani.showKeyboard(200);
  await ani.type('Group name', 'Club');
  await ani.type(/^Name, number/, 'Bu');
  await ani.press('Budi');
  ani.hideKeyboard();
  await ani.press('Close');

  await ani.press('Chats');
  await ani.press(/^Budi, Lunch/);
  await ani.press('Conversation menu');
  await ani.press('Search in this conversation');
  ani.showKeyboard(200);
  await ani.type('Search this conversation', 'lunch');
  await ani.see('1 of 1');
  await ani.longPress(/^Lunch/);
  await ani.press('Reply');
  // Three lines make the field taller, which tightens the room further.
  await ani.type('Write a message', 'Yes\nAt noon\nor at one');
  await ani.see('Cancel reply');
  ani.hideKeyboard();
  await ani.see('1 of 1');
  // The field that is tapped stays.
  for (const field of ['Search this conversation', 'Write a message']) {
    // Focus is reported before the keyboard rises, since the focused field decides which of the
    // two bars gives way. The wait accepts the loss of either bar, and the next line then insists
    // that the tapped field is still there. Both must return when the keyboard goes.
    (await ani.see(field)).dispatch('topFocus');
    ani.showKeyboard(200);
    await ani.waitFor(() => !(ani.has('1 of 1') && ani.has('Cancel reply')));
    await ani.see(field);
    ani.hideKeyboard();
    await ani.see('1 of 1');
    await ani.see('Cancel reply');
  }
  // Larger text leaves the messages no room beside both.
  ani.setWindow({ fontScale: 1.3 });
  await ani.seeNo('1 of 1');
  await ani.press('Conversation menu');
  await ani.press('Search in this conversation');
  await ani.see('1 of 1');
  ani.showKeyboard(200);
  await ani.type('Search this conversation', 'lun');
  await ani.press('Close search');
  await ani.see('Cancel reply');
});

test('a message written offline goes out after a restart', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const { chatId } = await world.say(ani, world.addScriptedPerson('Budi'), 'Halo');
  await ani.press(/^Budi, /);
  await ani.see(/^Halo! Senang/);

  ani.native(network).isOnline = false;
  await send(ani, 'Written in a tunnel');
  await ani.see(/^Written in a tunnel/);
  // Waits for a sending attempt that has really failed. A restart before that would test only a
  // message that was never tried.
  await ani.waitFor(() =>
    ani.native(network).failedRequests.some((line) => /^POST .*messages$/.test(line)),
  );
  // The network is back before the restart, so the new start alone has to send the message, from
  // what the phone has stored.
  ani.native(network).isOnline = true;
  ani.restart();

  const { messages } = world.service.state.chats.get(chatId)!;
  await ani.waitFor(() => messages.some(({ body }) => body === 'Written in a tunnel'));
});

test('an event renders only the rows that it changes, and a new message moves the others once', async () => {
  const world = createWorld();
  let renderedBy!: ReturnType<Phone['countCellRenders']>;
  // The counter is set up in `prepare`, which receives the phone during the sign-up, and is kept
  // in a variable for the steps below.
  const ani = await world.signUp('Ani', {
    prepare(phone) {
      renderedBy = phone.countCellRenders();
    },
  });
  const budi = await world.addUser('Budi');
  for (const name of ['Citra', 'Dewi']) await world.say(await world.addUser(name), ani, 'Halo');
  const { chatId, messageId } = await world.say(budi, ani, 'Lunch?');
  const act = (body: object) => world.control('/person', { id: budi.id, to: ani.id, ...body });
  // Waits until the typing shows, so that the renders it causes fall within the counted action.
  async function type() {
    await act({ do: 'type' });
    await ani.see(/typing/);
  }
  // Accepts a list in which each id is the given one. An empty list passes too, so this limits
  // which rows render and doesn't demand that one does.
  const only = (id: string) => expect.toSatisfy((ids: string[]) => ids.every((one) => one === id));

  await ani.see(/^Budi, Lunch/);
  expect(await renderedBy(type)).toEqual(only(chatId));
  await ani.press('Contacts');
  const { phoneNumber } = await world.addUser('Eka');
  ani.native(contacts).addressBook.push({ name: 'Eka', phones: [phoneNumber] });
  await ani.press('More');
  await ani.press('Find friends from phone contacts');
  await ani.press('Continue');
  await ani.see('Eka, Chat');
  expect(await renderedBy(() => act({ do: 'say', text: 'Or tea?' }))).toEqual(only(chatId));
  // Another device of the account calls.
  const callId = await world.ring(ani, budi, 'voice');
  await ani.request(`POST /v1/calls/${callId}/end`);
  await ani.press('Calls');
  await ani.see(/^Budi, Outgoing call/);
  // With the calls on the screen, a new message changes no row of them, so the list has to be
  // empty, which is stricter than `only`.
  expect(await renderedBy(() => act({ do: 'say', text: 'Or cake?' }))).toEqual([]);
  await budi.request('PATCH /v1/me', { name: 'Budi Santoso' });
  await ani.see(/^Budi Santoso, Outgoing call/);
  await ani.press('Chats');
  await ani.press(/^Budi Santoso, /);
  expect(await renderedBy(type)).toEqual([]);
  const react = { do: 'react', message: messageId, emoji: '👍' };
  expect(await renderedBy(() => act(react))).toEqual(only(messageId));
  // A new message shifts the older ones, so their rows may render, but the one for `Lunch?`
  // exactly once. Twice would mean that the list was laid out in two passes.
  const moved = await renderedBy(() => act({ do: 'say', text: 'At noon' }));
  expect(moved.filter((id) => id === messageId)).toHaveLength(1);

  // What rows show besides their message still reaches all of them.
  await ani.longPress(/^At noon/);
  await ani.press('Select');
  await ani.press('Lunch?');
  await ani.see('2 selected');
});
