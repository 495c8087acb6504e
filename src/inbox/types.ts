/**
 * What the lists of chats and people are given. Everything that is optional may be missing, and a
 * missing one switches its feature off.
 */
import type { ChatRow, PhotoRef } from '../model/records';
import type { FoundUser } from '../net/records';
import type { SheetAction } from '../ui/MessageSheet';

/** Missing while all is well: "first" until the first contact, "offline" while there is none. */
export type SyncState = 'first' | 'offline';

/** What can be begun from the lists; each is there only while it would work. */
export interface CreateActions {
  onNewGroup?(): void;
  onNewChannel?(): void;
  onNewSpace?(): void;
  onInvite?(): void;
}

export interface InboxScreenProps {
  /** In any order. */
  chats: readonly ChatRow[];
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

export type LookupUser = (value: string) => Promise<FoundUser>;

export interface ContactsScreenProps extends CreateActions {
  /** Groups among them are left out. */
  chats: readonly ChatRow[];
  onOpen(chatId: string): void;
  /** There while the server can be asked. */
  live?: {
    lookup: LookupUser;
    /** Gives the id of the chat, once it is listed. */
    createDirect(userId: string): Promise<string>;
  };
  sync?: SyncState;
  onRetry(): void;
  /** The search takes the focus on arrival. */
  focusFind?: boolean;
  onProfile?(userId: string): void;
}

/** Somebody who can be picked. */
export interface Person {
  id: string;
  name: string;
  /** 0 to 359. */
  hue: number;
  photo?: PhotoRef;
}

export interface NewGroupSheetProps {
  visible: boolean;
  /** In the order to show; `peopleOf` makes them of the chats. */
  people: readonly Person[];
  /** There while the server can be asked. */
  lookup?: LookupUser;
  /** Ends when the new group is listed and open. */
  onCreate(name: string, memberIds: string[]): Promise<unknown>;
  onClose(): void;
}
