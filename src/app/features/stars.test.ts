/*
 * Runs the stars feature on an in-memory store and real account events, and checks which stars are
 * left after each event.
 */
import { expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createAccountEvents } from '#/app/account/events';
import type { ChatRow, MessageRow } from '#/model/records';
import { memoryMeta } from '#test/memoryMeta';
import { accountStars, stars } from './stars';

test('stars go when their message, their chat or the whole history leaves the device', async () => {
  const local = memoryMeta();
  const events = createAccountEvents();
  const account = { local, events, onEnd() {} } as unknown as Account;
  stars.startAccount?.(account);
  const handle = accountStars.of(account);
  // Waits, because changes may reach the handle later. The order counts too: the latest star comes
  // first.
  const expectStars = (...ids: string[]) =>
    vi.waitFor(() => expect(handle.get().stars.map(({ id }) => id)).toEqual(ids));
  for (const id of ['a1', 'a2', 'b1', 'c1']) {
    // The first letter names the chat, so `a1` and `a2` share chat `a`.
    const chat = { id: id[0], live: true, type: 'group' } as ChatRow;
    handle.get().toggle(chat, { id, kind: 'text', seq: 1 } as MessageRow);
  }
  await expectStars('c1', 'b1', 'a2', 'a1');

  events.messageRemoved.notify('b', 'b1');
  await expectStars('c1', 'a2', 'a1');
  events.chatEmptied.notify('a');
  await expectStars('c1');
  // The wipe handler only reads again, so the stored stars must be gone before the event.
  await local.setMeta('stars', null);
  events.wiped.notify();
  await expectStars();
});
