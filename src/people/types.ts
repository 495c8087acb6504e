/** What the screens about people are given. A missing optional input switches its feature off. */
import type { ChatId, UserId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import type { FoundUser } from '#/net/records';
import type { SyncState } from '#/ui/feedback/OfflineNotice';
import type { ContactDiscovery } from './discovery/contactDiscovery';

/** Each is present only while it would work. */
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
  onOpen(chatId: ChatId): void;
  /** Present while the server can be asked. */
  live?: {
    lookup: LookupUser;
    /** Gives the id of the chat, once it is listed. */
    createDirect(userId: UserId): Promise<ChatId>;
  };
  sync?: SyncState;
  onRetry(): void;
  /** The search field takes the focus when the screen appears. */
  focusFind?: boolean;
  /** Present while the server can be asked, on a device with an address book. */
  discovery?: ContactDiscovery;
  /** `seed` describes a matched contact, whom the app may not know otherwise. */
  onProfile?(userId: UserId, seed?: Omit<FoundUser, 'id'>): void;
}
