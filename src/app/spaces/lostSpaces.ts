/** Removes what the device keeps of a space that somebody else deleted or took the user out of. */
import type { Account } from '#/app/account/account';
import { ApiError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { type Off, offAll } from '#/base/listeners';
import { chatApi } from '#/net/clients';
import { isLiveSpace } from '#/spaces/core/members/roles';
import { dropSpace } from './spaceState';

export function dropLostSpaces(account: Account): Off {
  const { chats, events, signal } = account;
  let listed = new Set<string>();

  /** This deletes unsent changes too, so it waits until the server reports the space as gone. */
  async function confirmLoss(chatId: ChatId) {
    try {
      await chatApi.spaceLinks(chatId);
    } catch (error) {
      const isLost = error instanceof ApiError && error.status === 404;
      if (isLost && !signal.aborted && !listed.has(chatId)) dropSpace(account, chatId);
    }
  }

  function compareLists() {
    const before = listed;
    listed = new Set(
      chats
        .get()
        .filter(isLiveSpace)
        .map(({ id }) => id),
    );
    if (signal.aborted) return;
    for (const chatId of before) if (!listed.has(chatId)) void confirmLoss(chatId);
  }

  return offAll(
    chats.subscribe(compareLists),
    // The server's list of lost chats doesn't say which were spaces. For others this finds nothing.
    events.chatEmptied.subscribe((chatId) => {
      if (!chats.get().some(({ id }) => id === chatId)) dropSpace(account, chatId);
    }),
  );
}
