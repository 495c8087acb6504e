/*
 * Renders message rows to static HTML and checks which texts appear in it. Each test passes plain
 * message records through messageRows, as the real list does, and picks the resulting markup by
 * position, oldest message first. Nothing is mounted or tapped, so the callbacks are never called
 * and an empty object can stand for them.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { MessageCallbacks, RowSummary } from '#/chat/types';
import { messageRows } from '#/model/messages/messageRows';
import type { MessageRow } from '#/model/records';
import { MessageItem } from './MessageItem';

const chat: RowSummary = {
  type: 'group',
  name: 'Walks',
  memberIds: [],
  locked: false,
  canProfile: false,
};
const can = { write: true, retry: true, loadHistory: true };

/**
 * Only the first row gets the unread count, as in the list, where the divider belongs to a single
 * message.
 */
const shown = (messages: MessageRow[], unreadCount = 0) =>
  messageRows(messages).map((row, index) =>
    renderToStaticMarkup(
      <MessageItem
        row={row}
        chat={chat}
        can={can}
        act={{} as MessageCallbacks}
        unreadCount={index === 0 ? unreadCount : 0}
        isStarred={false}
        isFlashed={false}
      />,
    ),
  );

/**
 * Messages spread from this share one day, so only the first row of a test starts a new day.
 */
const message = { from: 'ani', text: 'Hi', day: 'Today', time: '09:00' };

test('the day chip and the unread divider also show above a system notice', () => {
  const notice: MessageRow = { ...message, id: 'n', kind: 'system', text: 'Ani joined' };
  const [first, second] = shown([notice, { ...message, id: 'm', kind: 'text' }], 2);
  // The pattern also fixes the order: divider, then day, then notice.
  expect(first).toMatch(/2 unread messages.*Today.*Ani joined/);
  expect(second).not.toContain('Today');
});

test('an unsent photo that was lost shows its name, not a picture of the demo', () => {
  const file = { kind: 'image', fileName: 'harbour.webp', status: 'failed' } as const;
  const [photo] = shown([{ ...message, ...file, id: 'm', from: 'me' }]);
  expect(photo).toContain('harbour.webp');
});

test.each(['file', 'video'] as const)('an unsent %s that was lost invites to no tap', (kind) => {
  const file = { kind, fileName: 'waves.mp4', fileSize: '7 MB', status: 'failed' } as const;
  const [card] = shown([{ ...message, ...file, id: 'm', from: 'me' }]);
  // The size proves that the card was drawn; without it, empty markup would pass the next check
  // too.
  expect(card).toContain('7 MB');
  expect(card).not.toContain('tap to');
});
