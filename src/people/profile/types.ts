/** The inputs of the profile sheet. A missing optional handler hides its control. */
import type { ChatId, UserId } from '#/base/ids';
import type { ReportTarget } from '#/model/marks/reports';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow } from '#/model/records';
import type { KnownFor } from '#/people/discovery/useSaveToPhone';
import type { ZoomTarget } from '#/ui/pictures/PhotoZoom';

export interface ProfileHandlers {
  /** Shows a member's profile on top of the group's. */
  onOpenPerson(userId: UserId, chatId: ChatId): void;
  onZoom(target: ZoomTarget): void;
  /** These three create the direct chat if there is none. */
  onMessage(userId: UserId): Promise<void>;
  onCall?(userId: UserId, mode: 'voice' | 'video'): Promise<void>;
  onAddContact(userId: UserId, name: string): Promise<void>;
  onMute(chatId: ChatId, muted: boolean): Promise<void>;
  onBlock(userId: UserId, chatId: ChatId | undefined, block: boolean): Promise<void>;
  onReport?(target: ReportTarget): void;
  onSettings(chatId: ChatId): void;
  onMembers(chatId: ChatId): void;
  onSpaces?(groupId: ChatId): void;
}

export interface ProfileSheetProps extends ProfileHandlers {
  target: ProfileTarget;
  chats: readonly ChatRow[];
  meId?: UserId;
  /** The server can be asked. */
  live: boolean;
  knownFor: KnownFor;
  /** The user's block list. */
  loadBlocked(): Promise<readonly { id: string }[]>;
  /** Returns to the profile below this one, if there is one. */
  onClose(): void;
}
