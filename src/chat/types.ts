/** The props of the conversation screen and of its rows. A missing callback turns its feature off. */

import type { ReactNode } from 'react';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import type { ScheduleApi } from '#/engine/liveChats.types';
import type { AttachKind } from '#/media/attach/types';
import type { VoiceClip } from '#/media/voice/voiceClip';
import type { ReportTarget } from '#/model/marks/reports';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow, MessageRow } from '#/model/records';
import type { ChatApi, PollState } from '#/net/types';

export interface ChatScreenProps {
  chat: ChatRow;
  /** Leaves the conversation. */
  onBack(): void;
  onSend(body: string, replyTo?: string): void;
  /** Toggles the user's reaction. */
  onReact(messageId: string, emoji: string): void;

  /** The unread count that the chat had when the user opened it. */
  unreadAtOpen?: number;
  /** The engine has no connection. */
  offline?: boolean;
  onReconnect?(): void;
  /** A message to load and to jump to; `onJumped` is called when that has ended. */
  jumpToId?: string;
  onJumped?(): void;
  onCall?(mode: 'voice' | 'video' | 'group', video?: boolean): void;
  /** The user no longer belongs to this conversation. */
  closed?: { text: string; action: { label: string; onPress(): void } };
  /** A notice below the header. */
  notice?: { text: string; onDismiss(): void };
  banner?: ReactNode;
  /** A call is active, so no voice message can be recorded. */
  inCall?: boolean;
  /** Opens the settings sheet; `onSettingsOpened` lets the caller reset it. */
  showSettingsOnOpen?: boolean | 'members';
  onSettingsOpened?(): void;
  groupMenu?: { onSpaces?(): void; onLeave(): void };
  settings?: ChatSettingsHandlers;
  onProfile?(target: ProfileTarget): void;

  /** Sends an over-long text as a file. Resolves to false when it was refused. */
  onSendText?(text: string, fileName: string, replyTo?: string): Promise<boolean>;
  onAttach?(kind: AttachKind): void;
  /** Sends a recorded voice message. The callee owns the clip's file from then on. */
  onVoice?(clip: VoiceClip): void;
  pollApi?: ChatApi;
  scheduleApi?: ScheduleApi;
  onTyping?(): void;
  onStopTyping?(): void;

  /** `onFailed` is called when the edit was not saved and has been taken back. */
  onEdit?(messageId: string, text: string, onFailed: () => void): void;
  /** Deletes on this device if the chat is stored on devices, otherwise for everyone. */
  onDelete?(messageId: string): void;
  /** The second way to delete in a chat that is stored on devices. */
  onDeleteForEveryone?(messageId: string): void;
  /** Pins the message, or unpins it if it is the pinned one. */
  onPin?(messageId: string): void;
  /** Drops an own message that was not sent. */
  onDiscard?(messageId: string): void;
  onRetry?(message: MessageRow): void;
  onCancelUpload?(message: MessageRow): void;
  forwardTo?: readonly ChatRow[];
  /** Fails with "text_only" when the target accepts no files, or "refused" after its own notice. */
  onForward?(message: MessageRow, chatId: string): Promise<void>;
  onReport?(target: ReportTarget): void;
  isStarred?(chatId: string, messageId: string): boolean;
  onStar?(message: MessageRow): void;
  onMakeTask?(text: string, isFromEncrypted: boolean): void;

  /** Loads the next older page. Resolves to true when more may follow. */
  onLoadOlder?(signal: AbortSignal): Promise<boolean>;
  /**
   * Loads older pages until `isEnough` holds or nothing more comes. Resolves to false when a page
   * could not be loaded.
   */
  onLoadUntil?(isEnough: (chat: ChatRow) => boolean): Promise<boolean>;
  /** Gets this chat's history from another device of the user. */
  onGetHistory?(): void;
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
  revealReply(messageId: string): void;
  profile(userId: string): void;
  /** Selects or deselects the message in selection mode. */
  togglePicked(message: MessageRow): void;
}

/** What rows need to know of the chat. It is rebuilt only when one of these values changes. */
export interface RowSummary {
  type: ChatRow['type'];
  name: string;
  selfName?: string;
  /** Groups only, else empty. */
  memberIds: string[];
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
  /** The message is the first, or the last, of consecutive messages from one sender. */
  first: boolean;
  last: boolean;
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
