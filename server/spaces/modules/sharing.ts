/** Who may open a module: members' grants, a linked group's view, and that group's dashboards. */

import { chatOf } from '../../chats/membership';
import { flag, oneOf, text } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type Call, route } from '../../core/routes';
import { isSpace, type SpaceChat } from '../access';
import { groupViewOf, mustBeAttached, ownerChange } from './access';
import type { Grant, Module, ModuleKind } from './types';

/**
 * The owner's role isn't granted, so it isn't listed. Only approvals have something to review, and
 * a report takes its data through a key, which leaves just reading.
 */
const GRANTS: Record<ModuleKind, Grant[]> = {
  form: ['viewer', 'submitter'],
  approval: ['viewer', 'submitter', 'reviewer'],
  business_report: ['viewer'],
};

export const sharingRoutes = [
  route('PUT /v1/spaces/:space/modules/:module/grants/:user', ownerChange(grant)),
  route('PUT /v1/spaces/:space/modules/:module/group-view', ownerChange(setGroupView)),
  route('PUT /v1/spaces/:space/modules/:module/group-shortcut', ownerChange(setShortcut)),
  route('GET /v1/conversations/:chat/dashboards', dashboardsOfGroup),
];

function grant({ body, ids }: Call, module: Module, chat: SpaceChat) {
  mustBeAttached(module);
  const userId = ids.user ?? '';
  // The choice depends on the kind: 'reviewer' is refused for a form. 'none' isn't stored as a
  // grant but removes the one there is, and removing a grant that doesn't exist succeeds too.
  const role = oneOf(body, 'role', ['none', ...GRANTS[module.kind]]);
  // A grant can't be prepared for someone who hasn't joined the space yet.
  if (!chat.members.has(userId)) refuse('not_found');
  if (role === 'none') module.grants.delete(userId);
  else module.grants.set(userId, role);
}

function setGroupView({ body }: Call, module: Module, chat: SpaceChat) {
  mustBeAttached(module);
  const groupId = text(body, 'groupId');
  // An empty groupId takes the view away and needs no link; any other must be linked to this
  // space.
  if (groupId && !chat.space.links.has(groupId)) refuse('not_found');
  // A module has one group view at most, so a second group replaces the first. Setting the same
  // group again also makes a hidden shortcut visible.
  module.groupView = groupId ? { groupId, shortcutVisible: true } : undefined;
}

function setShortcut({ body }: Call, module: Module) {
  // The client names the group it means, so a request made before the view moved to another group
  // can't change the new one. Without a group view this is a conflict as well.
  if (module.groupView?.groupId !== text(body, 'groupId')) return refuse('module_conflict');
  module.groupView.shortcutVisible = flag(body, 'visible');
}

/** Those with the shortcut switched on; in the view "spaces", all that the group may read. */
function dashboardsOfGroup(call: Call) {
  const { state, query } = call;
  const { chat: group } = chatOf(call);
  const isShown = (chat: SpaceChat, module: Module) => {
    const view = groupViewOf({ chat, module });
    // Reports stay off a group's dashboards, even when their group view names this group.
    if (view?.groupId !== group.id || module.report) return false;
    return view.shortcutVisible || query.get('view') === 'spaces';
  };
  // The keys of followers are looked up as chat ids, and isSpace keeps the chats that are spaces.
  // Being linked isn't enough to be listed: isShown then tests each module's own group view.
  const linked = [...group.followers.keys()].map((id) => state.chats.get(id)).filter(isSpace);
  const dashboards = linked.flatMap((chat) =>
    [...chat.space.modules.values()]
      .filter((module) => isShown(chat, module))
      .map(({ id, title }) => ({ moduleId: id, spaceId: chat.id, title })),
  );
  return { dashboards };
}
