/** What the shell gives the settings screen, and what the screen gives its pages. */
import type { ReactNode } from 'react';
import type { UserId } from '#/base/ids';
import type { StoreUsage } from '#/store/types';
import type { Reveal } from '#/ui/frame/reveal';
import type { ProfileEditor } from './account/profileEditor';
import type { OwnAccount } from './account/useAccountUser';
import type { NewTokenRequest } from './developer/NewTokenSheet';
import type { Policy } from './privacy/policy';

export interface Profile {
  name: string;
  /** Without its "@"; may be empty. */
  username: string;
  /** 0 to 359. */
  hue: number;
}

export interface SettingsScreenProps {
  profile: Profile;
  onProfile(profile: Profile): void;
  /** The phone number or e-mail address of the account; missing in the demo. */
  phone?: string;
  policy: Policy;
  onLogout(): Promise<void>;
  /** Rejects when the server refuses. After a success the screen is gone. */
  onDeleteAccount(password: string): Promise<void>;
  /** Only in the demo. */
  onExitDemo?(): void;
  onUnblock(userId: UserId): Promise<void>;
  /** These three need a local store. */
  onSealHistory?(): Promise<void>;
  usage?(): Promise<StoreUsage>;
  onWipe?(): Promise<void>;
  /** The backup card of the chats page. It calls `onRestored` when the stored history has changed. */
  backup?(onRestored: () => void): ReactNode;
  /** Opens the sheet that makes a bot token. The sheet stays open when the screen goes. */
  onNewToken(request: NewTokenRequest): void;
}

export interface PageProps extends SettingsScreenProps, OwnAccount {
  editor: ProfileEditor;
  reveal: Reveal;
}
