/** The inputs of the profile sheet. A missing optional handler hides its control. */
import type { ReportTarget } from '#/model/marks/reports';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow } from '#/model/records';
import type { KnownFor } from '#/people/discovery/useSaveToPhone';
import type { ZoomTarget } from '#/ui/pictures/PhotoZoom';

export interface ProfileHandlers {
  /** Shows a member's profile on top of the group's. */
  onOpenPerson(userId: string, chatId: string): void;
  onZoom(target: ZoomTarget): void;
  /** These three create the direct chat if there is none. */
  onMessage(userId: string): Promise<void>;
  onCall?(userId: string, mode: 'voice' | 'video'): Promise<void>;
  onAddContact(userId: string, name: string): Promise<void>;
  onMute(chatId: string, muted: boolean): Promise<void>;
  onBlock(userId: string, chatId: string | undefined, block: boolean): Promise<void>;
  onReport?(target: ReportTarget): void;
  onSettings(chatId: string): void;
  onMembers(chatId: string): void;
  onSpaces?(groupId: string): void;
}

export interface ProfileSheetProps extends ProfileHandlers {
  target: ProfileTarget;
  chats: readonly ChatRow[];
  meId?: string;
  /** The server can be asked. */
  live: boolean;
  knownFor: KnownFor;
  /** The user's block list. */
  loadBlocked(): Promise<readonly { id: string }[]>;
  /** Returns to the profile below this one, if there is one. */
  onClose(): void;
}
