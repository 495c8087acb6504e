/** What the screens about people are given. A missing optional input switches its feature off. */
import type { Person } from '#/model/people/person';
import type { ChatRow } from '#/model/records';
import type { FoundUser } from '#/net/records';
import type { SyncState } from '#/ui/feedback/OfflineNotice';

/** What can be begun from the lists; each is there only while it would work. */
export interface CreateActions {
  onNewGroup?(): void;
  onNewChannel?(): void;
  onNewSpace?(): void;
  onInvite?(): void;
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
