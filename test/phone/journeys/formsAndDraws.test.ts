/*
 * Plays whole journeys through form and draw spaces on a simulated phone, with a simulated server
 * behind it. Ani's phone is worked by the names on its screen, while direct requests prepare
 * spaces and stand for what other people do. The steps of a test build on one another, because a
 * press acts on the screen that the step before it left open. Native parts such as the file picker
 * and the share sheet are objects that the tests fill beforehand or read afterwards.
 */
import { expect, test } from 'vitest';
import { messageId } from '#server/testClient';
import { everyKindForm } from '../../everyKindForm';
import { addFile } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { sharing } from '../native/sharing';
import { createWorld } from '../world';

test('a form is answered, and another is built, published and exported', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const { id } = await budi.request('POST /v1/spaces', { type: 'form', title: 'Club' });
  await budi.request(`POST /v1/spaces/${id}/members`, { userIds: [ani.id], role: 'editor' });
  // The form reaches the space as a message of kind op with its content as JSON text, so Ani's
  // phone has to build the form from the conversation.
  const body = JSON.stringify({ v: 1, t: 'put', e: 'form', id: 'form-0001', f: everyKindForm });
  await budi.request(`POST /v1/conversations/${id}/messages`, {
    id: messageId(),
    kind: 'op',
    body,
  });
  await ani.press('Spaces');
  await ani.press(/^Club, /);
  await ani.press('Conference. Open');
  // Nothing is filled in yet, so this attempt must be refused and the form must stay open for the
  // answers below.
  await ani.press('Send answers');
  await ani.see('This question needs an answer.');
  await ani.type('Name', 'Ani');
  await ani.press('Arrival: Pick a date');
  await ani.press('City: Choose…');
  await ani.press('Medan');
  await ani.press('Yes');
  await ani.press('4 ★');
  await ani.press('Send answers');
  await ani.see('★★★★☆ (4/5)');
  // The same label is on the button and in the question it opens: the first press asks, the second
  // confirms.
  await ani.press('Take my answers back');
  await ani.see(/^Your submitted answers will be removed/);
  await ani.press('Take my answers back');
  await ani.see('Send answers');
  await ani.back();

  await ani.press('New form');
  await ani.type('Form title', 'Café');
  await ani.type('Question 1', 'Coming?');
  await ani.press('Yes or no');
  await ani.press('Duplicate question 1');
  await ani.press('Show only if an earlier answer is…');
  // Moving question 2 up and then question 1 down swaps the pair twice, which brings back the
  // first order.
  await ani.press('Move question 2 up');
  await ani.press('Move question 1 down');
  await ani.press('Create form');
  await ani.press('Make a public link');
  await ani.press('Share the link');
  const { forms } = await ani.request(`GET /v1/spaces/${id}/public-forms`);
  // The response comes in while the app is in the background, so the count of 1 has to be there
  // after the return.
  ani.setAppState('background');
  await budi.request(`POST /v1/public-forms/${forms[0].token}/responses`, {
    answers: { q1: 'no' },
  });
  ani.setAppState('active');
  await ani.see('Answers through the link (1)');
  await ani.press('Stop taking answers through the link');
  await ani.press('Export CSV');
  const { shared } = ani.native(sharing);
  await ani.waitFor(() => shared.length === 1);
  // The form's title is Café, and the file name has it in lower case and without the accent.
  expect(shared[0]!.uri).toMatch(/cafe\.csv$/);
  // The dot doesn't match line breaks, so this must be a single row and the last one: it starts
  // with Link, has a text ending in Z and the answer no, and leaves its last field empty.
  expect(String(shared[0]!.content)).toMatch(/\r\nLink,.+Z,no,\r\n$/);
});

test('a draw takes names from a file, keeps its seed over a restart and plays each style', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.request('POST /v1/spaces', { type: 'draw', title: 'Fair' });
  await ani.press('Spaces');
  await ani.press(/^Fair, /);
  await ani.press('New draw');
  await ani.type(/^Name of the draw/, 'Door prize');
  await ani.press('Create draw');
  // The first line is a heading, so the file gives two names and not three.
  const uri = addFile(ani, 'names.csv', 'nama\nCitra\nDédé\n');
  ani.native(pickers).documents.push({ uri, name: 'names.csv' });
  await ani.press('Import a CSV file');
  await ani.see('Citra, Dédé');
  await ani.press('Draw by myself (at once)');
  await ani.press('Lock the list');
  await ani.see('Lock the draw list?');
  await ani.press('Lock the list');
  await ani.see('Draw now');
  // The screen is ahead of the store; a restart in between would lose the lock.
  const { messages } = world.service.state;
  // The body is text, so the search is for the quoted word, and the optional chaining passes over
  // messages that have no body.
  await ani.waitFor(() => [...messages.values()].some(({ body }) => body?.includes('"commit"')));

  // The list is locked before the restart and drawn after it, so the result can match the lock
  // only if the phone kept the seed.
  await ani.restart();
  await ani.press('Spaces');
  await ani.press(/^Fair, /);
  await ani.press('Door prize. Locked, not drawn yet');
  await ani.press('Draw now');
  await ani.see('Draw now?');
  await ani.press('Draw now');
  await ani.see('Drawing…');
  await ani.see(/^The result matches the lock/);
  await ani.press('Play the animation again');
  await ani.press('Shuffle');
  await ani.press('Knockout');
  // The draw is random, so either name may win.
  await ani.see(/^Winner 1: (Citra|Dédé)$/);

  await ani.back();
  await ani.press('New draw');
  await ani.type(/^Name of the draw/, 'Second prize');
  await ani.press('Create draw');
  await ani.type(/^One name per line/, 'Citra\nDédé');
  await ani.press('Add');
  // Choosing the earlier draw leaves out its winner. That draw had one winner, who is among the
  // two names here, so exactly 1 name is out.
  await ani.press('Door prize');
  await ani.see('1 name is out because it won an earlier draw.');
  await ani.press('Remove this list (2 names)');
  await ani.press('Delete');
  await ani.see('Participants (0)');
  await ani.press('Delete draw');
  await ani.see('Delete the draw "Second prize"?');
  await ani.press('Delete draw');
  await ani.see('Door prize. Drawn');
  expect(ani.has(/^Second prize/)).toBe(false);
});
