/*
 * Checks the one-line preview for several kinds of message, and which name an author gets.
 */
import { expect, test } from 'vitest';
import { toChat } from '#/model/chats/chatRow';
import { PEOPLE } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import { chat, row } from '#test/sampleRecords';
import { authorOf, previewOf } from './previewOf';

// Markdown is stripped from texts and captions, but a file name keeps its underscores. A video's
// caption is left out.
test.each<[Partial<MessageRow> | undefined, string]>([
  [undefined, ''],
  [{ deleted: true, text: 'x' }, 'This message was deleted'],
  [{ text: '**a** `b`' }, 'a b'],
  [{ kind: 'image', text: '_c_' }, 'Photo \u00b7 c'],
  [{ kind: 'video', text: 'c' }, 'Video'],
  [{ kind: 'audio', duration: '0:42' }, 'Voice message \u00b7 0:42'],
  [{ kind: 'file', fileName: 'a_b_.pdf' }, 'a_b_.pdf'],
  [{ kind: 'poll' }, '\u{1f4ca} Poll: '],
])('%j is previewed as %j', (given, text) => {
  expect(previewOf(given && { ...row({}), ...given })).toBe(text);
});

test('a stranger in a direct chat is called by the name of the chat', () => {
  const direct = toChat(chat({ kind: 'direct' }), 'u0');
  // A precondition: a registered name would win over the chat's, as it does for u1 below.
  expect(PEOPLE.has('u9')).toBe(false);
  expect(authorOf({ ...row({}), from: 'u9' }, { ...direct, name: 'Ann' })).toBe('Ann');
  expect(authorOf(row({}), direct)).toBe('Name u1');
});
