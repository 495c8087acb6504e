/**
 * How a feature joins the app. Each file in `features/` exports one `Feature`, and
 * `features/list.ts` names them in order. The shell itself knows no feature by name.
 */
import type { ComponentType, ReactNode } from 'react';
import type { ChatId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { TextKey } from '#/i18n/textKeys';
import type { InboxScreenProps } from '#/inbox/types';
import type { ReportTarget } from '#/model/marks/reports';
import type { ChatRow } from '#/model/records';
import type { ContactsScreenProps, CreateActions } from '#/people/types';
import type { SettingsScreenProps } from '#/settings/types';
import type { IconName } from '#/ui/controls/Icon';
import type { TabId } from '#/ui/frame/TabBar';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import type { Account } from './account/account';
import type { Shell } from './shell/shell';

export interface FeatureTab {
  id: TabId;
  Pane: ComponentType;
  /** Stays mounted after its first visit, so that it keeps its scroll position. */
  isKept?: true;
  /** What the detail pane of a wide window says while no chat is open. Texts are keys. */
  emptyPane: { icon: IconName; title: TextKey; body: TextKey };
  /** Whether the tab bar offers it. Always, when missing. */
  useIsOffered?(): boolean;
}

/** Several features add to the menu of what can be created. */
export type InboxInputs = Partial<Omit<InboxScreenProps, 'create'>> & { create?: CreateActions };

/** Where a profile can lead. The profile sheet has closed by the time one of these is called. */
export interface ProfileInputs {
  /** `chatId` is the direct chat with the person, and is listed. */
  onCall?(chatId: ChatId, mode: 'voice' | 'video'): void;
  onReport?(target: ReportTarget): void;
  onSpaces?(groupId: ChatId): void;
}

/** Members that begin with `use` are React hooks, called on every render of their screen. */
export interface Feature {
  /** Reads that the first frame depends on. They run side by side and may fail. */
  readAtStart?: readonly (() => unknown)[];
  /** Runs while the shell is mounted, whoever is signed in. */
  startShell?(shell: Shell): Off | undefined;
  /** Runs when an account or the demo starts. Clean-up goes to `account.onEnd`. */
  startAccount?(account: Account): void;

  tab?: FeatureTab;
  /** Sheets and layers above both panes. Those of later features lie above earlier ones. */
  Overlay?: ComponentType;
  /** The same, above the sign-in screen. */
  SignedOutOverlay?: ComponentType;
  /** A bar above both panes, or nothing. `top` is the inset that the bar must leave free. */
  useBar?(): ((top: number) => ReactNode) | undefined;
  /** Handles the back button and returns true, or returns false. Later features are asked first. */
  back?(account: Account): boolean;

  /** The screen for an open row. Each kind of row is shown by one feature. */
  screenFor?(chat: ChatRow): ComponentType<{ chat: ChatRow }> | undefined;
  /** Adds to or replaces the menu of a row in the chat list. */
  rowActions?(account: Account, chat: ChatRow, actions: SheetAction[]): SheetAction[];
  /** Shown below the header of a conversation. */
  ChatBanner?: ComponentType<{ chat: ChatRow }>;

  /** Props for screens that several features supply. */
  useInboxInputs?(tab: TabId): InboxInputs | undefined;
  useContactsInputs?(): Partial<ContactsScreenProps> | undefined;
  useProfileInputs?(): ProfileInputs | undefined;
  useSettingsInputs?(): Partial<SettingsScreenProps> | undefined;
}
