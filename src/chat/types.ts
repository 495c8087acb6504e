/** The props of the conversation screen and of its rows. */

import type { ReactNode } from 'react';
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import type { ScheduleApi } from '#/engine/liveChats.types';
import type { AttachKind } from '#/media/attach/types';
import type { VoiceClip } from '#/media/voice/voiceClip';
import type { ReportTarget } from '#/model/marks/reports';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow, MessageRow } from '#/model/records';
import type { ChatApi, PollState } from '#/net/types';

/**
 * What the user can do in a chat. What is offered follows from `abilitiesIn`, but every command can
 * be called at any time: one that isn't possible any more tells the user so, and its caller keeps
 * what was written or recorded.
 */
export interface ChatCommands {
  /** False when it was refused, and the text must stay. */
  onSend(body: string, replyTo?: MessageId): boolean;
  /** Sends an over-long text as a file. Resolves to false when it was refused. */
  onSendText(text: string, fileName: string, replyTo?: MessageId): Promise<boolean>;
  /** Sends a recorded voice message, and owns its file from then on. False when it was refused. */
  onVoice(clip: VoiceClip): boolean;
  onAttach(kind: AttachKind): void;
  onTyping(): void;
  onStopTyping(): void;

  /** Toggles the user's reaction. */
  onReact(messageId: MessageId, emoji: string): void;
  /** `onFailed` is called when the edit was not saved, but never before `onEdit` has returned. */
  onEdit(messageId: MessageId, text: string, onFailed: () => void): void;
  /** Deletes the copy on this device. */
  onDeleteHere(messageId: MessageId): void;
  onDeleteForEveryone(messageId: MessageId): void;
  /** Pins the message, or unpins it if it is the pinned one. */
  onPin(messageId: MessageId): void;
  /** Drops an own message that was not sent. */
  onDiscard(messageId: MessageId): void;
  onRetry(message: MessageRow): void;
  onCancelUpload(message: MessageRow): void;
  /** Fails with "text_only" when the target accepts no files, or "refused" after its own notice. */
  onForward(message: MessageRow, chatId: ChatId): Promise<void>;
  onStar(message: MessageRow): void;
  onMakeTask(text: string, isFromEncrypted: boolean): void;
  onReport(target: ReportTarget): void;

  onCall(mode: 'voice' | 'video' | 'group', video?: boolean): void;
  onProfile(target: ProfileTarget): void;
  /** Opens the spaces of a group. */
  onSpaces(): void;
  /** Leaves the group, after a question. */
  onLeave(): void;
  /** Deletes a group that the user is no longer in from this device, after a question. */
  onForget(): void;

  /** Loads the next older page. Resolves to true when more may follow. */
  onLoadOlder(signal: AbortSignal): Promise<boolean>;
  /**
   * Loads older pages until `isEnough` holds or nothing more comes. Resolves to false when a page
   * could not be loaded.
   */
  onLoadUntil(isEnough: (chat: ChatRow) => boolean): Promise<boolean>;
  /** Gets this chat's history from another device of the user. */
  onGetHistory(): void;
}

export interface ChatScreenProps extends ChatCommands {
  chat: ChatRow;
  /** Closes the screen. */
  onBack(): void;

  /** The unread count that the chat had when the user opened it. */
  unreadAtOpen?: number;
  /** A message to load and to jump to; `onJumped` is called when that has ended. */
  jumpToId?: MessageId;
  onJumped(): void;
  /** Opens the settings sheet; `onSettingsOpened` lets the caller reset it. */
  showSettingsOnOpen?: boolean | 'members';
  onSettingsOpened(): void;
  /** Missing in the demo and in a group that the user is no longer in. */
  settings?: ChatSettingsHandlers;

  /** The engine has no connection. */
  offline?: boolean;
  onReconnect(): void;
  /** A call is active, so no voice message can be recorded. */
  inCall: boolean;
  /** A notice below the header. */
  notice?: { text: string; onDismiss(): void };
  banner?: ReactNode;

  isStarred(chatId: ChatId, messageId: MessageId): boolean;
  /** The chats that a message can be forwarded to. */
  forwardTo: readonly ChatRow[];
  pollApi: ChatApi;
  scheduleApi: ScheduleApi;
}

/**
 * The callbacks of message rows. They stay the same for the life of the screen, so that no row
 * renders again because a callback changed.
 */
export interface MessageCallbacks {
  react(message: MessageRow, emoji: string): void;
  reply(message: MessageRow): void;
  /** `href`: the link that was pressed. */
  menu(message: MessageRow, href?: string): void;
  /** A day chip was pressed. */
  dates(): void;
  retry(message: MessageRow): void;
  /** The failure badge of a message was pressed. */
  failed(message: MessageRow): void;
  cancelUpload(message: MessageRow): void;
  openImage(message: MessageRow): void;
  /** A file, a video, or a picture that can't be shown. */
  openFile(message: MessageRow): void;
  /** Opens a table or code block of the text, given by its index. */
  openPart(message: MessageRow, block: number): void;
  /** A row grew by this many pixels while the user is reading it. */
  grow(pixels: number): void;
  quote(replied: MessageRow): void;
  revealReply(messageId: MessageId): void;
  profile(userId: UserId): void;
  /** Selects or deselects the message in selection mode. */
  togglePicked(message: MessageRow): void;
}

/** What rows need to know of the chat. It is rebuilt only when one of these values changes. */
export interface RowSummary {
  type: ChatRow['type'];
  name: string;
  selfName?: string;
  /** Groups only, else empty. */
  memberIds: UserId[];
  /** Content protection is in force. */
  locked: boolean;
  canProfile: boolean;
}

export interface BubblePoll {
  /** Undefined until the results have been read. */
  state?: PollState;
  /** The server no longer has the results. */
  gone: boolean;
  /** A vote or the closing is in progress. */
  busy: boolean;
  onToggle(option: number): void;
  onClose(): void;
}

/** One message; never one of kind "system". A missing callback removes the control that calls it. */
export interface BubbleProps {
  m: MessageRow;
  chat: RowSummary;
  /** The message is the first of consecutive messages from one sender. */
  first: boolean;
  /** The quoted message, when it is loaded. */
  replied?: MessageRow;
  starred?: boolean;
  /** For a poll in a live chat. */
  poll?: BubblePoll;
  onReact?(emoji: string): void;
  onReply?(): void;
  onMenu?(href?: string): void;
  onRetry?(): void;
  onFailed?(): void;
  onCancelUpload?(): void;
  onOpenImage?(): void;
  onOpenFile?(): void;
  onOpenPart?(block: number): void;
  /** "Read more" made the row this many pixels taller. */
  onGrow?(pixels: number): void;
  onQuote?(): void;
  onRevealReply?(): void;
  onProfile?(): void;
}
