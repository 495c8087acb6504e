/**
 * What the chat list is given. Everything that is optional may be missing, and a
 * missing one switches its feature off.
 */
import type { ChatRow } from '#/model/records';
import type { CreateActions } from '#/people/types';
import type { SyncState } from '#/ui/feedback/OfflineNotice';
import type { SheetAction } from '#/ui/overlays/MessageSheet';

export interface InboxScreenProps {
  /** In any order. */
  chats: readonly ChatRow[];
  /** This list is the spaces tab. */
  spacesOnly?: boolean;
  /** The chat that is open beside the list. */
  openId?: string;
  /** With a message id the chat opens at that message. */
  onOpen(chatId: string, messageId?: string): void;
  /** The menu of a row. */
  rowActions?(chat: ChatRow): SheetAction[];
  create?: CreateActions & { onNewChat(): void };
  sync?: SyncState;
  onRetry(): void;
  notice?: { text: string; onDismiss(): void };
  demo?: { onExit(): void };
}
