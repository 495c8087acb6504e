/** Writing, reacting, editing, deleting and forwarding in the open conversation. */

import { useMemo } from 'react';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import { createConversation } from '#/app/chats/conversation';
import type { ChatInputs, Feature } from '#/app/feature';
import { useStore } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { initLinkPreviewPref } from '#/ui/prefs/linkPreviewPref';
import { initVoicePlayedPref } from '#/ui/prefs/voicePlayedPref';

function useChatInputs(chat: ChatRow): ChatInputs {
  const account = useAccount();
  const { chats, navigation, notices } = account;
  const { actionsFor, noticeIn } = useMemo(
    () => createConversation(account, chat.id),
    [account, chat.id],
  );
  const { unreadAtOpen, jumpToId } = useStore(navigation.state);
  const { offline, resume } = useLiveChats();
  return {
    unreadAtOpen,
    jumpToId,
    onJumped: navigation.jumped,
    offline,
    onReconnect: resume,
    notice: noticeIn(useStore(notices)),
    forwardTo: useStore(chats),
    ...actionsFor(chat),
  };
}

export const conversation: Feature = {
  readAtStart: [initVoicePlayedPref, initLinkPreviewPref],
  useChatInputs,
};
