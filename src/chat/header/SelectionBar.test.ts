/*
 * Checks what the selection bar copies and what it forwards by passing message lists straight to
 * its two helper functions, without rendering anything. The ids are given in reverse, as if picked
 * from the bottom up.
 */
import { expect, test } from 'vitest';
import type { MessageRow } from '#/model/records';
import { message } from '#test/openChatView';
import { selectionText, selectionToForward } from './SelectionBar';

test('selected texts and captions are copied in chat order', () => {
  // Only the first two leave any text: the third has no caption, the fourth is deleted, and the
  // sticker adds nothing.
  const messages: MessageRow[] = [
    { ...message, id: 'm1', text: ' First ' },
    { ...message, id: 'm2', kind: 'image', mediaId: 'p', text: 'Caption' },
    { ...message, id: 'm3', kind: 'image', mediaId: 'p', text: '' },
    { ...message, id: 'm4', deleted: true },
    { ...message, id: 'm5', kind: 'sticker' },
  ];
  expect(selectionText(messages, ['m5', 'm4', 'm3', 'm2', 'm1'])).toBe('First\n\nCaption');
});

test('a message that was deleted after it was selected is not forwarded', () => {
  const gone: MessageRow = { ...message, id: 'm2', text: '', deleted: true };
  expect(selectionToForward([message, gone], ['m2', 'm1'])).toEqual([message]);
});
