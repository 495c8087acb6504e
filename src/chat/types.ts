/**
 * What the open conversation is given, and what its rows are drawn with. Everything that is
 * optional may be missing, and a missing one switches its feature off.
 */

import type { ReactNode } from 'react';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow, MessageRow } from '#/model/records';

/** What the conversation itself uses of the operations on its settings. */
export interface ChatSettings {
  onMute(muted: boolean): Promise<void>;
  /** Direct chats only. */
  onBlock?(blocked: boolean): Promise<void>;
}

export interface ChatScreenProps {
  chat: ChatRow;
  /** Leaves the conversation. */
  onBack(): void;
  onSend(body: string, replyTo?: string): void;
  /** Adds the user's reaction, or takes it back. */
  onReact(messageId: string, emoji: string): void;

  /** The unread count that the chat had when the user opened it. */
  unreadAtOpen?: number;
  /** The engine has no connection. */
  offline?: boolean;
  /** A message to go to once it is loaded; `onJumped` says that the way there began. */
  jumpToId?: string;
  onJumped?(): void;
  /** The user no longer belongs to this conversation. */
  closed?: { text: string; action: { label: string; onPress(): void } };
  /** A notice below the header. */
  notice?: { text: string; onDismiss(): void };
  banner?: ReactNode;
  groupMenu?: { onSpaces?(): void; onLeave(): void };
  settings?: ChatSettings;
  onProfile?(target: ProfileTarget): void;

  /** An over-long text as a file; false when it was refused. */
  onSendText?(text: string, fileName: string, replyTo?: string): boolean;
  onTyping?(): void;
  onStopTyping?(): void;

  onEdit?(messageId: string, text: string): void;
  /** On this device or for everyone, as the chat keeps its messages. */
  onDelete?(messageId: string): void;
  /** Where the chat keeps its messages on devices. */
  onDeleteForEveryone?(messageId: string): void;
  /** Pins, or unpins the pinned one. */
  onPin?(messageId: string): void;
  /** Drops an own message that was not sent. */
  onDiscard?(messageId: string): void;
  onRetry?(message: MessageRow): void;
  onCancelUpload?(message: MessageRow): void;
  forwardTo?: readonly ChatRow[];
  /** Fails with the message "text_only" where the target takes no files. */
  onForward?(message: MessageRow, chatId: string): Promise<void>;
  isStarred?(chatId: string, messageId: string): boolean;
  onStar?(message: MessageRow): void;
  onMakeTask?(text: string, isFromEncrypted: boolean): void;

  /** The next older page; true when more may follow. */
  onLoadOlder?(signal: AbortSignal): Promise<boolean>;
  /** Loads older pages until the message is there or nothing is left. */
  onReveal?(messageId: string): Promise<void>;
  /** Gets this chat's history from another device of the user. */
  onGetHistory?(): void;
}

/**
 * What rows may ask of the screen. The table and its functions stay the same for the screen's
 * whole life, so that no row is drawn again because an action changed.
 */
export interface RowActions {
  react(message: MessageRow, emoji: string): void;
  reply(message: MessageRow): void;
  /** `href`: the link that was pressed. */
  menu(message: MessageRow, href?: string): void;
  retry(message: MessageRow): void;
  /** The badge of a message that was not sent. */
  failed(message: MessageRow): void;
  cancelUpload(message: MessageRow): void;
  /** A row grew by so many pixels while the user reads it. */
  grow(pixels: number): void;
  quote(replied: MessageRow): void;
  revealReply(messageId: string): void;
  profile(userId: string): void;
  /** In selection mode. */
  togglePicked(message: MessageRow): void;
}

/** The open chat as its rows see it; a new record only when one of these changes. */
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

/** One message; never one of kind "system". A missing callback removes what would call it. */
export interface BubbleProps {
  m: MessageRow;
  chat: RowSummary;
  /** The message opens, or ends, a run of one sender. */
  first: boolean;
  last: boolean;
  /** The quoted message, when it is loaded. */
  replied?: MessageRow;
  starred?: boolean;
  onReact?(emoji: string): void;
  onReply?(): void;
  onMenu?(href?: string): void;
  onRetry?(): void;
  onFailed?(): void;
  onCancelUpload?(): void;
  onOpenPart?(block: number): void;
  /** "Read more" made the row so many pixels higher. */
  onGrow?(pixels: number): void;
  onQuote?(): void;
  onRevealReply?(): void;
  onProfile?(): void;
}
