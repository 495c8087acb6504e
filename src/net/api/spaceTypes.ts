/** The chat client's requests about spaces, as the app sees them. */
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
  createSpace(title: string, type: SpaceType): Promise<{ id: string }>;
  renameSpace(space: string, title: string, signal?: AbortSignal): Promise<void>;
  deleteSpace(space: string): Promise<void>;
  spaceMembers(space: string): Promise<SpaceMember[]>;
  spaceRoster(space: string): Promise<SpaceRoster>;
  addSpaceMembers(space: string, userIds: string[], role?: SpaceRole): Promise<void>;
  setSpaceRole(space: string, userId: string, role: SpaceRole): Promise<void>;
  /** Without a user: leaves the space. */
  removeSpaceMember(space: string, userId?: string): Promise<void>;
  spaceLinks(space: string): Promise<SpaceLink[]>;
  linkSpace(space: string, groupId: string, memberRole: 'editor' | 'viewer'): Promise<void>;
  unlinkSpace(space: string, groupId: string): Promise<void>;
  /** Drops the member's own setting, so that the linked group's role counts again. */
  followGroup(space: string, userId: string): Promise<void>;
  groupSpaces(group: string): Promise<GroupSpace[]>;
  /** Only operations. Fewer than `limit` means that the log ends here. */
  spaceEntries(
    space: string,
    after?: number,
    limit?: number,
    signal?: AbortSignal,
  ): Promise<ServerMessage[]>;
  sendEntry(space: string, id: string, body: string, signal?: AbortSignal): Promise<ServerMessage>;

  publishForm(
    space: string,
    form: string,
    options: { title: string; description?: string; fields: unknown[] },
  ): Promise<PublicForm>;
  publicForms(space: string): Promise<PublicForm[]>;
  setPublicFormClosed(token: string, closed: boolean): Promise<void>;
  revokePublicForm(token: string): Promise<void>;
  publicFormResponses(token: string): Promise<PublicFormResponse[]>;
  /** Bound to the account like the views below. */
  groupDashboards(
    group: string,
    userId?: string,
    signal?: AbortSignal,
    ofSpaces?: boolean,
  ): Promise<GroupDashboardEntry[]>;
}
