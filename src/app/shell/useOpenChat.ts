import { useStorePart } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { hasScreen } from './listedChats';
import { useShell } from './shell';

/** The row of the open chat, once it is listed. */
export function useOpenChat(): ChatRow | undefined {
  const { chats, navigation } = useShell();
  const openId = useStorePart(navigation.state, (state) => state.openId);
  return useStorePart(chats, (rows) => rows.find((row) => row.id === openId && hasScreen(row)));
}
