import { useAccount } from '#/app/account/useAccount';
import { useStorePart } from '#/base/store';
import type { ChatRow } from '#/model/records';

/** The row of the open chat, once it is listed. */
export function useOpenChat(): ChatRow | undefined {
  const { chats, navigation } = useAccount();
  const openId = useStorePart(navigation.state, (state) => state.openId);
  return useStorePart(chats, (rows) => rows.find((row) => row.id === openId));
}
