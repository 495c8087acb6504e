/** The inputs of the chat list. A missing optional input switches its feature off. */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { MessageSource } from '#/model/marks/resolveStars';
import type { Star } from '#/model/marks/stars';
import type { SearchHit } from '#/model/messages/findMessages';
import type { ChatRow } from '#/model/records';
import type { CreateActions } from '#/people/types';
import type { SyncState } from '#/ui/feedback/OfflineNotice';
import type { SheetAction } from '#/ui/overlays/MessageSheet';

/**
 * Opens a search, which can be run repeatedly. If the server doesn't answer a run, its previous answer
 * counts, so that the hits stay.
 */
export type FindMessages = (query: string) => (signal: AbortSignal) => Promise<SearchHit[]>;

export interface StarredListProps {
  /** Newest first. */
  stars: readonly Star[];
  /** All chats of the account, not only the listed ones. */
  chats: readonly ChatRow[];
  /** For messages that are not loaded in their chat. */
  local: MessageSource;
  meId: UserId;
  onOpen(chatId: ChatId, messageId: MessageId): void;
  onRemove(stars: readonly Star[]): void;
}

export interface InboxScreenProps {
  /** In any order. */
  chats: readonly ChatRow[];
  /** This list is the spaces tab. */
  spacesOnly?: boolean;
  /** The chat that is open beside the list. */
  openId?: ChatId;
  /** With a message id the chat opens at that message. */
  onOpen(chatId: ChatId, messageId?: MessageId): void;
  /** The menu of a row. */
  rowActions?(chat: ChatRow): SheetAction[];
  create?: CreateActions & { onNewChat(): void };
  sync?: SyncState;
  onRetry(): void;
  notice?: { text: string; onDismiss(): void };
  announcements?: { items: readonly { id: string; text: string }[]; onClose(id: string): void };
  /** Searches the messages. */
  findMore?: FindMessages;
  /** `onShow` is called when the user selects the starred list. */
  starred?: StarredListProps & { onShow(): void };
  demo?: { onExit(): void };
}
