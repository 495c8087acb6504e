/** What the settings sheet can do for one chat. A missing operation hides its control. */
import type { ReactNode } from 'react';
import type { UserId } from '#/base/ids';
import type { ChangedKey, SafetyCheck } from '#/crypto/types';
import type { ChatPhoto } from '#/engine/liveChats.types';
import type { Person } from '#/model/people/person';
import type { MemberRole, StorageChoice } from '#/model/records';
import type { PeoplePickerProps } from '#/people/picker/PeoplePicker';

export interface MemberHandlers {
  /** The people who are offered for adding. */
  candidates: readonly Person[];
  lookup?: PeoplePickerProps['lookup'];
  add(userId: UserId): Promise<void>;
}

export interface EncryptionHandlers {
  /** The account's key manager exists on this device. */
  available: boolean;
  enable(): Promise<void>;
  accept(changed: ChangedKey[]): Promise<void>;
  /** Without a user id, checks the other person of a direct chat. */
  safety(userId?: UserId): Promise<SafetyCheck>;
}

/** Operations that return a promise reject on failure. The others ask and report by themselves. */
export interface ChatSettingsHandlers {
  /** The account's default storage. */
  general: StorageChoice;
  /** The account's default auto-delete period in seconds, once the server has told it. */
  generalRetention?: number;
  isAdmin: boolean;

  onMute(muted: boolean): Promise<void>;
  /** Null follows the account's default, here and in `onRetention`. */
  onStorage(choice: StorageChoice | null): Promise<void>;
  onRetention(seconds: number | null): Promise<void>;
  /** For groups and channels. Without a role, the person is removed. */
  onChangeMember(userId: UserId, role?: MemberRole): Promise<void>;
  onProtect?(on: boolean): Promise<void>;
  e2ee?: EncryptionHandlers;
  /** The last part of a group's privacy block. */
  groupHistory?: ReactNode;

  onRename?(name: string): Promise<void>;
  onAbout?(text: string): Promise<void>;
  /** Without a photo, removes the current one. */
  onPhoto?(photo?: ChatPhoto): Promise<void>;
  members?: MemberHandlers;
  onBlock?(blocked: boolean): Promise<void>;

  onZoom?(): void;
  onOpenPerson?(userId: UserId): void;
  onGallery?(): void;
  onInvite?(): void;
  onIntegrations?(): void;
  onSaveContact?(): void;
  onReport?(): void;
  /** Opens the sheet that asks what to clear. */
  onClear?(): void;
  onLeave?(): void;
  onDeleteGroup?(): void;
}
