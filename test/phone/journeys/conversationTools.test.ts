/*
 * Tries the tools around a chat: cards, polls, stickers, search, formatting, link previews and
 * scheduled messages. Budi's cards are built with the app's own encoders and sent as message
 * texts, so the phone must recognize them by their content. The tests then read the screen, the
 * clipboard, the server's state or the native triggers. Where a step depends on work in the
 * background, such as a preview or a wake, the test waits for it to show before going on.
 */
import { expect, test } from 'vitest';
import { encodeContact } from '#/model/bodies/contactBody';
import { withPreview } from '#/model/bodies/linkPreview';
import { encodeLocation } from '#/model/bodies/locationBody';
import { clipboard } from '../native/clipboard';
import { network } from '../native/fetch';
import { DISPLAYED, deliverTrigger, notifyKit } from '../native/notifyKit';
import { createWorld } from '../world';

test('cards, polls, stickers, the search and the small sheets open', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const href = 'https://example.org/';
  // Coordinates are shown with five decimals, so 0.1 and -0.5 must appear as `0.10000, -0.50000`.
  await world.say(budi, ani, encodeLocation({ lat: 0.1, lng: -0.5 })!);
  await world.say(budi, ani, encodeContact({ name: 'Citra', email: 'citra@example.org' })!);
  await world.say(budi, ani, withPreview(`Lunch? ${href}`, { href, title: 'The menu' }));
  await ani.press(/^Budi, Lunch/);
  await ani.see('The menu');
  await ani.see('0.10000, -0.50000');
  await ani.press('Contact, Citra. Copy');
  await ani.waitFor(() => ani.native(clipboard).text === 'Citra\ncitra@example.org');

  await ani.press('Attach');
  await ani.press('Poll');
  await ani.type('Question', 'Where?');
  await ani.type('Option 1', 'Here');
  await ani.type('Option 2', 'There');
  // A third option is added and taken away again, so the poll goes out with the two that were
  // filled in.
  await ani.press('Add an option');
  await ani.press('Remove option 3');
  await ani.press('Send poll');
  await ani.press('There, 0%');
  // Ani's vote is the only one, and one of one makes 100%.
  await ani.see('There, 100%');
  await ani.press('Attach');
  await ani.press('Stickers');
  await ani.press('Send sticker: Thank you');
  await ani.see(/^You, .*Thank you/);

  await ani.longPress(/^Lunch/);
  await ani.press('Select text');
  await ani.see('Copy text');
  ani.back();
  await ani.press('Conversation menu');
  await ani.press('Search in this conversation');
  await ani.type('Search this conversation', 'lunch');
  await ani.see('1 of 1');
  // Back ends the search but not the chat, whose date label is pressed next.
  ani.back();
  await ani.seeNo('1 of 1');
  await ani.press('Today');
  await ani.see('Jump to date');
});

test('a formatted text goes out with the preview of its link, and its readers are listed', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const group = { kind: 'group', title: 'Walks', memberIds: [ani.id] };
  await budi.request('POST /v1/conversations', group);
  await ani.press(/^Walks/);

  const href = 'https://example.org/cafe';
  // The page has to be known before the address is typed, because the preview is fetched while the
  // message is still being written.
  ani.native(network).pages.set(href, '<title>Café by the lake</title>');
  await ani.type('Write a message', `Look ${href}`);
  // Characters 0 to 4 are `Look`, which the button turns into `**Look**` in the sent text.
  await ani.select('Write a message', 0, 4);
  await ani.press('Bold');
  // Shows that the preview is ready. Sent earlier, the message would go out without the title that
  // is checked below.
  await ani.see('Remove preview');
  await ani.press('Send');
  await ani.see(/^You, .*(Sent|Delivered)$/);
  const [chat] = world.service.state.chats.values();
  // The `s` flag lets the dot cross line breaks, so the title may stand on a later line than the
  // bold word.
  expect(chat!.messages.at(-1)!.body).toMatch(/^\*\*Look\*\* .*Café by the lake/s);

  await ani.longPress('Café by the lake');
  await ani.press('Message info');
  // Ani wrote the message, which leaves Budi as the one reader still to come.
  await ani.see('Not read yet · 1');
});

test('a message scheduled in an encrypted chat sets the wake, and sending it cancels the wake', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.signUp('Budi');
  await world.say(budi, ani, 'Remind me');
  await ani.press(/^Budi, Remind/);
  const [chatId] = world.service.state.chats.keys();
  await ani.request(`PUT /v1/conversations/${chatId}/e2ee`, { on: true });
  await ani.see(/^Budi, Encrypted/);

  await ani.type('Write a message', 'Buy rice');
  await ani.press('Schedule message');
  await ani.press(/^In 1 hour/);
  const { triggers } = ani.native(notifyKit);
  // The trigger is set after the press, and its entry pairs an id with a time. An hour ahead is 60
  // minutes, and asking for more than 55 leaves room for the time the test takes.
  await ani.waitFor(() => triggers.size === 1);
  const [[id, at]] = [...triggers] as [[string, number]];
  expect(at - Date.now()).toBeGreaterThan(55 * 60_000);

  // Fires the wake by hand instead of waiting an hour. The app must answer by removing the
  // displayed notification, while the message itself stays in the list of scheduled ones.
  deliverTrigger(ani.host(), id);
  await ani.waitFor(() =>
    ani
      .calls('NotifeeApiModule.cancelAllNotificationsWithIds')
      .some(([, kind]) => kind === DISPLAYED),
  );

  await ani.press('1 scheduled message');
  await ani.press('Edit');
  await ani.see('Save');
  // Back ends the editing and leaves the list open.
  ani.back();
  await ani.press('Edit');
  await ani.press('Save');
  await ani.press('Send now');
  await budi.see(/^Ani, Buy rice/);
  // Once the message has been sent by hand, no wake may remain that could bring it up again.
  await ani.waitFor(() => triggers.size === 0);
});
