/** The screen of the open space, wired to the account. Loaded when a space is first opened. */
import { useCallback, useEffect, useMemo } from 'react';
import type { Account } from '#/app/account/account';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import { accountPeople, usePickablePeople } from '#/app/people/accountPeople';
import { type ChatId, newMessageId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import { accountEnded } from '#/net/http/requestScope';
import { SpaceScreen } from '#/spaces/shell/SpaceScreen';
import { spaceActionsOf } from './spaceActions';
import { leftUnsent, spaceOutbox, spaceRosters } from './spaceState';

/**
 * The engine's `send` never rejects; it leaves a failed row in the chat. The user doesn't see that
 * chat and will press Send again, so the row is removed and the failure is reported here.
 */
async function shareText({ engine, chats, signal }: Account, chatId: ChatId, text: string) {
  const { send, removeLocal } = engine.snapshot();
  const id = newMessageId();
  await send(chatId, text, undefined, { id });
  if (signal.aborted) throw accountEnded();
  const rows = chats.get().find((chat) => chat.id === chatId)?.messages;
  if (rows?.find((row) => row.id === id)?.status !== 'failed') return;
  await removeLocal(chatId, id);
  throw new Error('The text was not sent');
}

export function OpenSpace({ chat }: { chat: ChatRow }) {
  const account = useAccount();
  const { live } = useLiveChats();
  const { lookupKnown } = accountPeople.use();
  // An editor queues its final edits while it unmounts, when the space can no longer send them.
  useEffect(() => leftUnsent.of(account).notify, [account]);
  return (
    <SpaceScreen
      chat={chat}
      // The demo has no spaces.
      meId={account.userId!}
      local={account.local}
      outbox={spaceOutbox.use()}
      rosterCache={spaceRosters.use()}
      people={usePickablePeople(true)}
      lookup={live ? lookupKnown : undefined}
      chats={account.chats}
      onShareText={useCallback(
        (id: ChatId, text: string) => shareText(account, id, text),
        [account],
      )}
      actions={useMemo(() => spaceActionsOf(account, chat.id), [account, chat.id])}
      onBack={account.navigation.close}
    />
  );
}
