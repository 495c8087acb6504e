/**
 * A module as one reader gets it. It contains no timestamp of the request, so that its ETag stays
 * the same.
 */

import type { State } from '../../types';
import { webhookView } from '../webhooks/deliveries';
import { groupViewOf, type ModuleAccess } from './access';
import { MOST_FIELDS } from './answers';
import { reportView } from './businessReport';
import { findDefinition, upgradeOf } from './catalog';

function ownerPart(state: State, found: ModuleAccess) {
  const { chat, module } = found;
  // Lists all the groups linked to the space, not just the one in view, so the owner has the
  // choices for setGroupView. The title is undefined if the chat is gone.
  const groups = [...chat.space.links.keys()].map((id) => ({
    id,
    title: state.chats.get(id)?.title,
  }));
  // The webhook part appears only for a module with fields. The group view is merged with the list
  // of groups, so that list is there even when no group is set.
  return {
    grants: [...module.grants].map(([userId, role]) => ({ userId, role })),
    groupView: { ...groupViewOf(found), groups },
    webhook:
      module.fields.length > 0
        ? { ...webhookView(state, module.webhook), mapping: module.mapping }
        : undefined,
    upgrade: upgradeOf(module, MOST_FIELDS),
  };
}

export function moduleView(state: State, found: ModuleAccess, readerId: string) {
  const { module, role } = found;
  const { id, kind, title, prompt, fields } = module;
  // This also finds package versions that are no longer listed, so an older module keeps its
  // dashboard.
  const definition = findDefinition(kind, module.catalogId);
  // A submitter gets only the entries he wrote; other roles get them all. The content is
  // flattened, so an entry has either answers or body beside its id and status. Reversing the
  // stored order puts the newest first, on a copy that leaves the Map alone.
  const entries = [...module.entries.values()]
    .filter(({ authorId }) => role !== 'submitter' || authorId === readerId)
    .map(({ content, ...entry }) => ({ ...entry, ...content }))
    .reverse();
  // For readers other than the owner the last spread is of false, which adds nothing, so grants,
  // groups and webhook details are absent rather than empty. Of the webhook's key they learn only
  // whether one is set.
  return {
    ...{ id, kind, title, prompt, fields, role, entries },
    state: module.state,
    available: state.limits.modulesOn === 1,
    review: kind === 'approval',
    webhookActive: module.webhook.keyHash !== undefined,
    packageVersion: definition?.packageVersion,
    dashboard: definition?.dashboard,
    dashboardLayout: module.layout,
    report: reportView(state, module),
    ...(role === 'owner' && ownerPart(state, found)),
  };
}
