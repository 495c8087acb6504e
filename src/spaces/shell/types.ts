/** What the app gives to the screen of an open space. */
import type { ChatId, UserId } from '#/base/ids';
import type { Store } from '#/base/store';
import type { Outbox } from '#/engine/queues.types';
import type { Person } from '#/model/people/person';
import type { ChatRow, SpaceRole, SpaceType } from '#/model/records';
import type { GroupSpace, SpaceLink, SpaceMember } from '#/net/records';
import type { LookupUser } from '#/people/types';
import type { LocalStore } from '#/store/types';

/** The role that the members of a linked group get. */
export type MemberRole = SpaceLink['memberRole'];

/** Requests about one space. Each rejects with the server's error. */
export interface SpaceActions {
  rename(name: string): Promise<unknown>;
  /** This and `leave` also close the space and remove its reminders. */
  remove(): Promise<unknown>;
  leave(): Promise<unknown>;
  addMembers(userIds: UserId[], role: SpaceRole): Promise<unknown>;
  setRole(userId: UserId, role: SpaceRole): Promise<unknown>;
  removeMember(userId: UserId): Promise<unknown>;
  /** Drops what was set for this person, so that the linked group's role counts again. */
  followGroup(userId: UserId): Promise<unknown>;
  link(groupId: ChatId, memberRole: MemberRole): Promise<unknown>;
  unlink(groupId: ChatId): Promise<unknown>;
}

export interface MembersAndLinks {
  members?: readonly SpaceMember[];
  links: readonly SpaceLink[];
}

/** The last known members and links by space id, shown while a reopened space reads them again. */
export type SpaceRosterCache = Map<string, MembersAndLinks>;

export interface SpaceScreenProps {
  chat: ChatRow;
  meId: UserId;
  local?: LocalStore;
  outbox?: Outbox;
  rosterCache: SpaceRosterCache;
  people: readonly Person[];
  /** Present while the server can be asked. */
  lookup?: LookupUser;
  chats: Store<readonly ChatRow[]>;
  onShareText(chatId: ChatId, text: string): Promise<void>;
  actions: SpaceActions;
  onBack(): void;
}

/** Requests about the spaces of a group. */
export interface GroupSpacesActions {
  list(groupId: ChatId): Promise<GroupSpace[]>;
  link(spaceId: ChatId, groupId: ChatId, memberRole: MemberRole): Promise<unknown>;
  unlink(spaceId: ChatId, groupId: ChatId): Promise<unknown>;
  /** Gives the id of the new space. */
  create(title: string, type: SpaceType): Promise<string>;
}
