/** What the space screen gives to the body of a space. */
import type { ChatId, UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { Store } from '#/base/store';
import type { Person } from '#/model/people/person';
import type { ChatRow, SpaceType } from '#/model/records';
import type { SpaceMember } from '#/net/records';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { StateOf } from '#/spaces/core/types';
import type { LocalStore } from '#/store/types';
import type { IconName } from '#/ui/controls/Icon';

/** The part of a space's row that its body shows. The rest changes with every operation. */
export type BodyChat = Pick<ChatRow, 'id' | 'name' | 'role' | 'memberIds'>;

/** A body fills the area below the header. The screen handles insets and the keyboard. */
export interface SpaceBodyProps<T extends SpaceType = SpaceType> {
  chat: BodyChat;
  meId: UserId;
  space: SpaceHandle<StateOf<T>>;
  /** The people that the account knows, members or not. */
  people: readonly Person[];
}

export interface SpaceHost {
  /** Undefined until they have been loaded. */
  members?: readonly SpaceMember[];
  /** By user id, former members included. */
  memberNames: ReadonlyMap<string, string>;
  nameOf(userId: UserId): string;
  shareTargets: Store<readonly ChatRow[]>;
  /** Sends an ordinary message. Rejects when it was not sent. */
  shareText(chatId: ChatId, text: string): Promise<void>;
  store?: LocalStore;
}

export interface SpaceMenuItem {
  id: string;
  label: string;
  icon?: IconName;
  onPress(): void;
}

export interface SpaceShell {
  /** Adds a back handler, which returns whether it used the press. The newest is asked first. */
  onBack(handler: () => boolean): Off;
  /** Replaces the body's entries in the header menu. */
  setMenu(items: readonly SpaceMenuItem[] | undefined): void;
}
