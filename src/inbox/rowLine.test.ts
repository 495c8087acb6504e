/*
 * Checks the preview line of a chat's row, its delivery mark and its spoken label. The small
 * builders give a message and a chat with plain defaults, and each case overrides just what it is
 * about. The table compares author and text joined, the way a reader sees them.
 */
import { expect, test } from 'vitest';
import { registerPeople } from '#/model/people/people';
import type { ChatRow, MessageRow } from '#/model/records';
import { rowLine, spokenRow } from './rowLine';

registerPeople([{ userId: 'citra', name: 'Citra' }], 'me');

/**
 * The blank line in the default text lets the cases show that a run of white space becomes one
 * space: 'Halo\n\nsemua' is expected as 'Halo semua'.
 */
const message = (from: string, more: Partial<MessageRow> = {}) =>
  ({ id: 'm1', from, kind: 'text', text: 'Halo\n\nsemua', ...more }) as MessageRow;
const own = message('me', { status: 'failed' });
const notice = message('citra', { kind: 'system', text: 'Citra removed you' });
const chat = (more: Partial<ChatRow>) =>
  ({ name: 'Tim', type: 'group', unread: 0, listTime: '09:15', messages: [], ...more }) as ChatRow;

// Each row holds a title, the chat's overrides, the draft and the expected line. The draft ' \n'
// counts as no draft, and 'x' marks the cases where something else must win over a draft.
test.each<[string, Partial<ChatRow>, string, string]>([
  ['own message', { messages: [own] }, '', 'You: Halo semua'],
  ['somebody in a group', { messages: [message('citra')] }, '', 'Citra: Halo semua'],
  ['somebody unknown', { messages: [message('nobody')] }, '', 'Halo semua'],
  ['a direct chat', { type: 'private', messages: [message('citra')] }, '', 'Halo semua'],
  ['a notice', { messages: [notice] }, '', 'Citra removed you'],
  ['nothing yet', {}, ' \n', ''],
  ['a draft', { messages: [own] }, '\n besok \nlusa', 'Draft: besok'],
  ['typing hides the draft', { typing: 'Citra', messages: [own] }, 'x', 'Citra is typing…'],
  ['several who type', { typing: 'Citra, Budi' }, '', 'Citra, Budi: typing…'],
  [
    'removed by the last message',
    { removed: true, exitId: 'm1', messages: [notice] },
    'x',
    'Citra removed you',
  ],
  ['removed earlier', { removed: true, exitId: 'm0', messages: [own] }, 'x', 'No longer a member'],
])('%s', (_, more, draft, expected) => {
  const { author, text } = rowLine(chat(more), draft);
  expect(author + text).toBe(expected);
});

test('only the user’s own last message has a delivery mark, and not behind a draft', () => {
  expect(rowLine(chat({ messages: [own] }), '').status).toBe('failed');
  expect(rowLine(chat({ messages: [own] }), 'x').status).toBeUndefined();
  expect(rowLine(chat({ messages: [message('citra', { status: 'read' })] }), '').status).toBe(
    undefined,
  );
});

test('the spoken label holds everything that the row shows', () => {
  // The own message has failed, a status that is spoken. The count of 120 must be read out in
  // full.
  const row = chat({ messages: [own], unread: 120, muted: true });
  expect(spokenRow(row, rowLine(row, ''))).toBe(
    'Tim, You: Halo semua, Failed to send, 09:15, 120 unread, Muted',
  );
});
