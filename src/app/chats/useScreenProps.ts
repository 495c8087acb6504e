/** What every conversation screen gets, whether its chat is on the server or in the demo. */
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import { useStore } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import { chatApi } from '#/net/clients';
import { forwardMessage } from './forward';

/**
 * Gathers the screen's props from the account's navigation and chat stores, the live connection
 * and the API client. Reading the stores with `useStore` renders the screen again when they
 * change, so `forwardTo` follows the chat list.
 */
export function useScreenProps() {
  const { chats, engine, navigation } = useAccount();
  const { unreadAtOpen, jumpToId, settingsOnOpen } = useStore(navigation.state);
  const { offline, resume, scheduleApi } = useLiveChats();
  return {
    unreadAtOpen,
    jumpToId,
    onJumped: navigation.jumped,
    showSettingsOnOpen: settingsOnOpen,
    onSettingsOpened: navigation.settingsOpened,
    onBack: navigation.close,
    offline,
    onReconnect: resume,
    forwardTo: useStore(chats),
    // The engine snapshot is taken when a message is forwarded, not at render, so the operations
    // are those current at that moment.
    onForward: (message, to) =>
      forwardMessage({ chats, operations: engine.snapshot(), media: chatApi }, message, to),
    pollApi: chatApi,
    scheduleApi,
  } satisfies Partial<ChatScreenProps>;
}
