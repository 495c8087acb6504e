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

test('the day chip and the unread divider also show above a system notice', () => {
  const message = { from: 'ani', text: 'Hi', day: 'Today', time: '09:00' };
  const notice: MessageRow = { ...message, id: 'n', kind: 'system', text: 'Ani joined' };
  const rows = messageRows([notice, { ...message, id: 'm', kind: 'text' }]);
  const shown = rows.map((row, index) =>
    renderToStaticMarkup(
      <MessageItem
        row={row}
        chat={chat}
        can={can}
        act={{} as MessageCallbacks}
        unreadCount={index === 0 ? 2 : 0}
        isStarred={false}
        isFlashed={false}
      />,
    ),
  );
  expect(shown[0]).toMatch(/2 unread messages.*Today.*Ani joined/);
  expect(shown[1]).not.toContain('Today');
});
