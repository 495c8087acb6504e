/** What the shell hands to backups, history transfers and group history sharing. */
import type { ChatId, UserId } from '#/base/ids';
import type { E2EE } from '#/crypto/types';
import type { LiveChats } from '#/engine/liveChats.types';
import type { ChatApi } from '#/net/types';
import type { LocalStore } from '#/store/types';

/** Gives the user's conversations and the server's time as they are at the moment of the call. */
export type RestoreContext = LiveChats['restoreContext'];

export interface BackupAccess {
  userId: UserId;
  store: LocalStore;
  /** The engine is live, so `context` knows the user's conversations. */
  ready: boolean;
  context: RestoreContext;
  /** Makes the engine read these conversations from the store again. */
  reload(chatIds: ChatId[]): void;
}

/** Exists only while the engine is live. */
export interface GroupHistoryAccess {
  api: ChatApi;
  e2ee: E2EE;
  store: LocalStore;
  meId: UserId;
  myName: string;
  context: RestoreContext;
}

export const allChatIds = ({ context }: Pick<BackupAccess, 'context'>) =>
  context().chats.map(({ id }) => id);

export interface BackupSheetProps {
  access: BackupAccess;
  /** Unmounts the sheet, which cancels its work. */
  onClose(): void;
}
