/** Listing, installing and managing the modules of a space, and the list of all their routes. */

import { changed } from '../../core/events';
import { serverId } from '../../core/ids';
import { oneOf, optionalText, text } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type Call, route } from '../../core/routes';
import { spaceOf, spaceOfOwner } from '../access';
import { newWebhook } from '../webhooks/deliveries';
import { moduleOf, mustBeAttached, ownerChange, roleOn } from './access';
import { fieldsOf, MOST_FIELDS, trimmedText } from './answers';
import { businessReportRoutes } from './businessReport';
import { catalog, findDefinition, upgradeOf } from './catalog';
import { entryRoutes } from './entries';
import { sharingRoutes } from './sharing';
import type { Module } from './types';
import { moduleView } from './views';

export const moduleRoutes = [
  route('GET /v1/spaces/:space/modules', list),
  route('POST /v1/spaces/:space/modules', install),
  route(
    'GET /v1/spaces/:space/modules/:module',
    (call) => moduleView(call.state, moduleOf(call), call.me.id),
    { tagged: true },
  ),
  route('PATCH /v1/spaces/:space/modules/:module', ownerChange(setState)),
  route('POST /v1/spaces/:space/modules/:module/upgrade', ownerChange(upgrade)),
  route(
    'PUT /v1/spaces/:space/modules/:module/dashboard-layout',
    ownerChange(({ body }, module) => {
      mustBeAttached(module);
      module.layout = body;
    }),
  ),
  ...entryRoutes,
  ...sharingRoutes,
  ...businessReportRoutes,
];

function list(call: Call) {
  const { chat, member } = spaceOf(call);
  // Modules on which the caller has no role are left out, so a member can't learn their titles
  // here.
  const installed = [...chat.space.modules.values()]
    .filter((module) => roleOn(call.state, { chat, module }, call.me.id))
    .map(({ id, kind, title, state }) => ({ id, kind, title, state }));
  // Only the owner can install, so other members get an empty catalog.
  return { catalog: member.role === 'owner' ? catalog : [], installed, multipleInstall: true };
}

function install(call: Call) {
  const { state, body } = call;
  const { chat } = spaceOfOwner(call);
  const { modules } = chat.space;
  const installKey = optionalText(body, 'installKey', 64);
  // A repeated install returns the first module's id before the rest of the body is read, so a
  // different title or kind sent with the same key changes nothing. Without a key, each request
  // installs another module.
  const earlier = installKey && [...modules.values()].find((one) => one.installKey === installKey);
  if (earlier) return { id: earlier.id };

  const kind = oneOf(body, 'kind', ['form', 'approval', 'business_report']);
  const catalogId = optionalText(body, 'catalogId');
  // Kind and catalogId must match together. Without a catalogId this finds the built-in kind, and
  // an older package version can still be installed by its id.
  const definition = findDefinition(kind, catalogId) ?? refuse('not_found');
  // Fields from the body count only where the definition allows them; otherwise the module gets
  // the definition's own array, which it then shares with the catalog.
  const module: Module = {
    ...{ id: serverId('d'), kind, installKey, catalogId },
    title: trimmedText(body, 'title', 80),
    prompt: trimmedText(body, 'prompt', 240),
    state: 'active',
    fields: definition.formFields && body.fields ? fieldsOf(body) : definition.defaultFields,
    entries: new Map(),
    grants: new Map(),
    webhook: newWebhook(),
    report: kind === 'business_report' ? { shifts: new Map() } : undefined,
  };
  // The body has been checked in full by now, so a malformed install is reported as such even in a
  // full space. Nothing is stored until this passes.
  if (modules.size >= state.limits.spaceModules) refuse('space_modules_full');
  modules.set(module.id, module);
  changed(state, chat);
  return { id: module.id };
}

/** Detaching ends all access and all keys, and keeps the data. */
function setState({ body }: Call, module: Module) {
  module.state = oneOf(body, 'state', ['active', 'paused', 'detached']);
  // Pausing and resuming stop here and leave grants and keys alone.
  if (module.state !== 'detached') return;
  // The entries, the layout and the shifts stay. This function never restores what it clears, so
  // access has to be granted anew if the module becomes active again.
  module.grants.clear();
  module.groupView = undefined;
  module.webhook.keyHash = undefined;
  if (module.report) module.report.keyHash = undefined;
}

function upgrade({ body }: Call, module: Module) {
  const offer = upgradeOf(module, MOST_FIELDS);
  // The client names the version it was shown, so an offer that has changed since is a conflict.
  // So is a module without an offer, where the left side is undefined.
  if (offer?.catalogId !== text(body, 'catalogId')) return refuse('module_conflict');
  if (!offer.compatible) refuse('module_upgrade_incompatible');
  // This must build a new array: the old one may be the catalog's own defaultFields, and a push
  // would change it for other modules. Earlier entries aren't touched and simply lack the added
  // answers.
  module.fields = [...module.fields, ...offer.addedFields];
  // With the new catalogId the module takes its dashboard and version from the newer definition,
  // and upgradeOf stops offering it.
  module.catalogId = offer.catalogId;
}
