/** The chat client's requests about spaces, as the app sees them. */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { ServerMessage, SpaceRole, SpaceType } from '#/model/records';
import type {
  GroupDashboardEntry,
  GroupSpace,
  PublicForm,
  PublicFormResponse,
  SpaceLink,
  SpaceMember,
  SpaceRoster,
} from '#/net/records';

export interface SpacesApi {
  createSpace(title: string, type: SpaceType): Promise<{ id: ChatId }>;
  renameSpace(space: ChatId, title: string, signal?: AbortSignal): Promise<void>;
  deleteSpace(space: ChatId): Promise<void>;
  spaceMembers(space: ChatId): Promise<SpaceMember[]>;
  spaceRoster(space: ChatId): Promise<SpaceRoster>;
  addSpaceMembers(space: ChatId, userIds: UserId[], role?: SpaceRole): Promise<void>;
  setSpaceRole(space: ChatId, userId: UserId, role: SpaceRole): Promise<void>;
  /** Without a user: leaves the space. */
  removeSpaceMember(space: ChatId, userId?: UserId): Promise<void>;
  spaceLinks(space: ChatId): Promise<SpaceLink[]>;
  linkSpace(space: ChatId, groupId: ChatId, memberRole: 'editor' | 'viewer'): Promise<void>;
  unlinkSpace(space: ChatId, groupId: ChatId): Promise<void>;
  /** Drops the member's own setting, so that the linked group's role counts again. */
  followGroup(space: ChatId, userId: UserId): Promise<void>;
  groupSpaces(group: ChatId): Promise<GroupSpace[]>;
  /** Only operations. Fewer than `limit` means that the log ends here. */
  spaceEntries(
    space: ChatId,
    after?: number,
    limit?: number,
    signal?: AbortSignal,
  ): Promise<ServerMessage[]>;
  sendEntry(
    space: ChatId,
    id: MessageId,
    body: string,
    signal?: AbortSignal,
  ): Promise<ServerMessage>;

  publishForm(
    space: ChatId,
    form: string,
    options: { title: string; description?: string; fields: unknown[] },
  ): Promise<PublicForm>;
  publicForms(space: ChatId): Promise<PublicForm[]>;
  setPublicFormClosed(token: string, closed: boolean): Promise<void>;
  revokePublicForm(token: string): Promise<void>;
  publicFormResponses(token: string): Promise<PublicFormResponse[]>;
  /** Bound to the account like the views below. */
  groupDashboards(
    group: ChatId,
    userId?: UserId,
    signal?: AbortSignal,
    ofSpaces?: boolean,
  ): Promise<GroupDashboardEntry[]>;
}
