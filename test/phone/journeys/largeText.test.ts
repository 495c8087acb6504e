/*
 * Checks two layouts on a window of 320 by 568 with text at double size, where space is scarcest:
 * the form for a new group, and a chat with search, reply and keyboard open together.
 */
import { expect, test } from 'vitest';
import { createWorld } from '../world';

test('on a small phone with large text, lines stay close and the keyboard leaves room to type', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  ani.setWindow({ width: 320, height: 568, fontScale: 2 });
  await ani.press('Contacts');
  await ani.press('New group');
  // The title's letters grow to 160 %, while the phone doubles the height of its lines.
  const { style } = await ani.see('New group', { role: 'heading' });
  const [letters, lines] = [Number(style.fontSize) * 1.6, Number(style.lineHeight) * 2];
  // With a font size of 20 and a line height of 24 this is 48 / 32 = 1.5, which fails, so the
  // style's line height must stay below 1.2 times its font size.
  expect(lines / letters).toBeLessThan(1.5);

  ani.showKeyboard(260);
  // The button would cover the fields.
  await ani.seeNo('Create group');
  await ani.type('Group name', 'Club');
  ani.hideKeyboard();
  await ani.see('Create group');
});

test('on a small phone with large text, a reply of several lines can be sent during a search', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, 'Lunch?');
  ani.setWindow({ width: 320, height: 568, fontScale: 2 });
  await ani.press(/^Budi, Lunch/);
  await ani.press('Conversation menu');
  await ani.press('Search in this conversation');
  await ani.type('Search this conversation', 'lunch');
  await ani.longPress(/^Lunch/);
  await ani.press('Reply');
  ani.showKeyboard(260);
  await ani.type('Write a message', 'Yes\nAt noon\nor at one');
  await ani.press('Send');
  // The search is still open after sending, and the reply doesn't contain the word, so the count
  // stays at one.
  await ani.see('1 of 1');
});
