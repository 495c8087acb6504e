/**
 * The one call that an account shows at a time. It becomes current when the user places it, or
 * when the poll finds it on the server.
 */
import type { ChatId, UserId } from '#/base/ids';
import { type Off, offAll } from '#/base/listeners';
import { createStore, type Store, whileKey } from '#/base/store';
import {
  chatOfCall,
  findCallChat,
  incomingCallAction,
  isVideoCall,
  ownState,
} from '#/calls/rules/callKinds';
import { knownIds } from '#/calls/rules/roster';
import type { CallLayout, CallRequest } from '#/calls/types';
import { t } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow } from '#/model/records';
import type { CallRecord } from '#/net/records';
import type { CallsApi } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { requestCallPermissions } from './callPermissions';
import { forgetKnownHangUps, hasUrgentHangUp, isHangUpUnsent, repeatHangUps } from './hangUps';
import { startIncomingPoll } from './incomingPoll';

export type CallChat = Pick<
  ChatRow,
  'id' | 'name' | 'type' | 'hue' | 'photo' | 'memberIds' | 'live'
>;

export interface CurrentCall {
  request: CallRequest;
  /** Stays when the row leaves the chat list during the call. */
  chat: CallChat;
  isMinimized: boolean;
}

export interface CurrentCallOptions {
  api: Pick<CallsApi, 'active'>;
  /** Missing in the demo, where nobody calls. */
  userId?: UserId;
  chats: Store<ChatRow[]>;
  signal: AbortSignal;
  isStreaming(): boolean;
  /** The call that this device was in when the app stopped. */
  openCallId?: string;
  isLocked(): boolean;
}

export const callKey = ({ chatId, mode, dir, callId, nonce }: CallRequest): string =>
  [chatId, mode, dir, callId ?? 'new', nonce ?? 0].join('-');

/** Stands in for the chat of a call that has none in the list. */
function placeholderChat(record: CallRecord, peerIds: UserId[]): CallChat {
  const id = record.group ? `grp-${record.id.slice(0, 8)}` : (record.peerId ?? peerIds[0] ?? '');
  const person = PEOPLE.get(id);
  return {
    id,
    name: record.group ? t('mob.app.groupCall') : (person?.name ?? t('shared.callLog.unknownUser')),
    type: record.group ? 'group' : 'private',
    hue: hueOf(id),
    photo: person?.photo,
    memberIds: record.group ? peerIds : [],
  };
}

export function createCurrentCall(options: CurrentCallOptions) {
  const { api, userId, chats, signal } = options;
  const state = createStore<CurrentCall | undefined>(undefined);
  let isAskingPermissions = false;
  let { openCallId } = options;
  let poll: ReturnType<typeof startIncomingPoll> | undefined;

  const change = (part: Partial<CurrentCall>) =>
    state.change((call) => call && { ...call, ...part });

  async function startCall(chatId: ChatId, mode: CallLayout, video?: boolean): Promise<void> {
    if (isAskingPermissions) return;
    const before = state.get();
    isAskingPermissions = true;
    await requestCallPermissions(isVideoCall({ mode, video }));
    isAskingPermissions = false;
    // A call that came in meanwhile is not replaced, but the previous call may have closed.
    const now = state.get();
    if (signal.aborted || (now && now.request !== before?.request)) return;
    const redialled = before?.chat.id === chatId ? before.chat : undefined;
    const chat = chats.get().find(({ id }) => id === chatId) ?? redialled;
    if (!chat) return;
    const request: CallRequest = {
      ...{ chatId, mode, video, dir: 'out', nonce: Date.now() },
      calleeIds: chat.live || chat.type === 'group' ? chat.memberIds : undefined,
      conversationId: chat.live ? chatId : undefined,
    };
    state.set({ request, chat, isMinimized: false });
  }

  function onAnswer(meId: UserId, record: CallRecord | undefined): void {
    // Rejoining opens the microphone without a question, so the user must have unlocked the app.
    const canRejoin = !options.isLocked() && record?.id === openCallId;
    if (!options.isLocked()) openCallId = undefined;
    forgetKnownHangUps(record?.id);
    if (record && isHangUpUnsent(record, ownState(record, meId) === 'accepted')) {
      void repeatHangUps();
      return;
    }
    const action = record && incomingCallAction(record, meId, canRejoin);
    if (!record || !action) return;
    const peerIds = knownIds(record).filter((id) => id !== meId);
    const listed = chats.get().filter(({ removed }) => !removed);
    const chat = findCallChat(listed, { ...record, peerIds }) ?? placeholderChat(record, peerIds);
    const request: CallRequest = {
      chatId: chat.id,
      mode: record.group ? 'group' : record.mode,
      video: record.mode === 'video',
      dir: record.role === 'caller' ? 'out' : 'in',
      callId: record.id,
      conversationId: record.conversationId,
      resume: action === 'resume',
    };
    state.set({ request, chat, isMinimized: false });
  }

  function pollFor(meId: UserId): Off {
    poll = startIncomingPoll({
      read: (run) => api.active(meId, run),
      isForeground: () => appLife.state() === 'active',
      isStreaming: options.isStreaming,
      isUrgent: hasUrgentHangUp,
      onAnswer: (record) => onAnswer(meId, record),
    });
    return poll.stop;
  }

  function followChat(): void {
    const call = state.get();
    const chat = call && chatOfCall(chats.get(), call.request);
    if (chat && chat !== call.chat) change({ chat });
  }

  return {
    state,
    start: (): Off =>
      offAll(
        whileKey(state, (call) => (call ? undefined : userId), pollFor),
        chats.subscribe(followChat),
      ),
    startCall,
    async redial() {
      const call = state.get();
      if (call) await startCall(call.chat.id, call.request.mode, call.request.video);
    },
    /** Something changed on the server, so the poll asks now. */
    kick: () => poll?.kick(),
    close: () => state.set(undefined),
    minimize: () => change({ isMinimized: true }),
    restore: () => change({ isMinimized: false }),
  };
}
