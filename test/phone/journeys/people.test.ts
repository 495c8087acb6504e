/*
 * These journeys find people and messages: through the address book, a single picked contact, the
 * search field and the stars. The phone's simulated address book supplies permission, entries and
 * the picked contact, and records each contact form that the app opens. Restarts in the middle
 * check that matches, chats and stars come from storage and not from memory. Steps that go back
 * wait for the screen underneath before going back again, because two quick presses could act on
 * the same screen.
 */
import { expect, test } from 'vitest';
import { contacts } from '../native/contacts';
import { createWorld } from '../world';

const MATCH = 'Find friends from phone contacts';
/**
 * Turns "+62812…" into "0812…", the way a number is often stored locally. Matching therefore has
 * to bring both forms together, as equal strings would never occur.
 */
const national = (number: string) => number.replace('+62', '0');

test('the address book is matched only with consent, and the matches can be picked', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const book = ani.native(contacts);
  // The entry for Budi has a different name from the account, and the other has a number with
  // spaces and one that is no number at all. Neither may stop the matching.
  book.addressBook = [
    { name: 'Bud', phones: [national(budi.phoneNumber)] },
    { name: 'Dentist', phones: ['0899 000 111', 'n/a'] },
  ];
  // The refusal comes first: consent inside the app is not enough, and the way out leads to the
  // phone's settings.
  book.permission = 'denied';
  await ani.press('Contacts');
  await ani.press('More');
  await ani.press(MATCH);
  await ani.press('Continue');
  await ani.see('Open phone settings');
  await ani.press('Cancel');

  book.permission = 'granted';
  await ani.press('More');
  await ani.press(MATCH);
  await ani.press('Continue');
  // The account's name is shown, not "Bud" from the address book.
  await ani.see('Budi, Chat');

  // After the restart, Budi can be picked for a group without another matching run.
  ani.restart();
  await ani.press('Contacts');
  await ani.press('New group');
  await ani.type('Group name', 'Hiking');
  await ani.press('Budi');
  await ani.press('Create group');
  await ani.see(/^Write a message/);
  await ani.press(/^Hiking, \d members/);
  await ani.press('View the profile of Budi');
  await ani.see('Add to Contacts');
  // Three steps back lead from the profile to the group's info, to the chat and to the list, with
  // a check after each of the first two.
  ani.back();
  await ani.see('Group info');
  ani.back();
  await ani.seeNo('Group info');
  ani.back();

  await ani.press('Contacts');
  await ani.press('More');
  await ani.press('Stop and delete the results');
  // The confirmation has a button with the same label as the menu entry. Waiting for its question
  // keeps the second press from landing on the entry again.
  await ani.see(/^Clear matched contacts/);
  await ani.press('Stop and delete the results');
  await ani.seeNo('Budi, Chat');
});

test('a picked phone contact is looked up, and can be saved from the profile and the settings', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi Tri Santoso');
  const book = ani.native(contacts);
  // The first number belongs to no account here, so the lookup has to go on to the second.
  book.picked = { name: 'Bud', phones: ['112', national(budi.phoneNumber)] };
  await ani.press('Contacts');
  await ani.press('More');
  await ani.press('Choose from phone contacts');
  await ani.see('Save to phone contacts');
  await ani.press(/, Start chat$/);
  await ani.see(/^Write a message/);
  await world.say(budi, ani, 'Hello');

  ani.restart();
  await ani.press(/^Budi Tri Santoso, Hello/);
  // The lookahead rules out the row in the chat list, "Budi Tri Santoso, Hello", and leaves the
  // button in the open chat.
  await ani.press(/^Budi Tri Santoso(?!, Hello)/, { role: 'button' });
  await ani.see('In your Contacts');
  await ani.press('Save to phone contacts');
  await ani.waitFor(() => book.forms.length > 0);
  // The name is split at its first space: "Budi" and the rest, "Tri Santoso". The number is the
  // account's international one, not the national form that was picked.
  expect(book.forms).toEqual([
    {
      givenName: 'Budi',
      familyName: 'Tri Santoso',
      phones: [{ label: 'mobile', number: budi.phoneNumber }],
    },
  ]);

  ani.back();
  await ani.press('Conversation menu');
  await ani.press('Conversation settings');
  await ani.see('Mute new messages');
  await ani.press('Save to phone contacts');
  // The count includes the form opened from the profile, so 2 means that the settings opened one
  // more.
  await ani.waitFor(() => book.forms.length === 2);
});

test('announcements, message search, stars and a new channel', async () => {
  const world = createWorld();
  // Eight repetitions of 37 characters make a notice of 296, long enough to compete with the list
  // for space in the low window below.
  await world.control('/announce', { text: 'Upgrade tonight, from ten to twelve. '.repeat(8) });
  const ani = await world.signUp('Ani');
  await ani.see(/Upgrade tonight/);
  await world.say(await world.addUser('Budi'), ani, 'Lunch at noon?');
  // The long notice leaves the chats some room.
  ani.setWindow({ width: 740, height: 360 });
  await ani.see(/^Budi, Lunch/);
  ani.setWindow({ width: 360, height: 740 });
  await ani.press('Dismiss notice');

  await ani.type('Search conversations', 'noon');
  await ani.see('MESSAGES');
  await ani.press('Lunch at noon?');
  await ani.see(/^Write a message/);
  await ani.longPress(/^Lunch at noon/);
  await ani.press('Star');
  await ani.see(/Starred/);

  // The star has to survive the restart, since it is stored on the device.
  ani.restart();
  await ani.press('Starred');
  await ani.see('Stars are kept on this device only.');
  await ani.press('Remove star');
  await ani.see('No starred messages on this device yet.');

  await ani.press('Create new');
  await ani.press('New channel');
  await ani.type('Channel name', 'News');
  await ani.press('Create channel');
  await ani.see(/^Write a message/);
});
