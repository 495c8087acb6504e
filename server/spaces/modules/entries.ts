/** Submitting, deciding on and deleting the entries of a module. */

import { changed } from '../../core/events';
import { type Body, newId, oneOf, record } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type Call, route } from '../../core/routes';
import type { State } from '../../types';
import { isActive, moduleOf, ownerChange, type PlacedModule } from './access';
import { cleanAnswers, ENTRY_CODE_POINTS, trimmedText } from './answers';
import type { Content, Entry, Module } from './types';

export const entryRoutes = [
  route('PUT /v1/spaces/:space/modules/:module/entries/:entry', submit),
  route('PATCH /v1/spaces/:space/modules/:module/entries/:entry', decide),
  route(
    'DELETE /v1/spaces/:space/modules/:module/entries',
    ownerChange((_call, module) => {
      // Data can be deleted only after the module is detached. Clearing then covers everything
      // collected: entries, webhook events and, for a business report, its shifts.
      if (module.state !== 'detached') refuse('module_conflict');
      module.entries.clear();
      module.webhook.events.clear();
      module.report?.shifts.clear();
    }),
  ),
];

/** Which limit another entry would break. */
export function exceededLimit({ limits }: State, { chat, module }: PlacedModule) {
  // This runs before the entry is added, hence >=: with a limit of 3, a module that holds 3
  // entries is already full. The module's own limit is reported first when both are reached.
  if (module.entries.size >= limits.moduleEntries) return 'module';
  const modules = [...chat.space.modules.values()];
  // Messages and the entries of all the space's modules share one limit. With 40 messages and
  // modules of 3 and 2 entries, the sum is 45.
  const records = modules.reduce((sum, { entries }) => sum + entries.size, chat.messages.length);
  return records >= limits.spaceRecords ? 'space' : undefined;
}

/**
 * Checks neither role, state nor limits, and overwrites an entry with the same id, so a caller
 * must do what submit does first.
 */
export function addEntry(
  state: State,
  { chat, module }: PlacedModule,
  entry: Pick<Entry, 'id' | 'authorId' | 'content'>,
): void {
  const createdAt = new Date(state.clock.now()).toISOString();
  // Only approvals start as 'pending', and decide accepts nothing else, so entries of a form can't
  // be approved or rejected.
  const status = module.kind === 'approval' ? 'pending' : 'submitted';
  module.entries.set(entry.id, { ...entry, createdAt, status });
  changed(state, chat);
}

function contentOf({ fields }: Module, sent: Body): Content {
  // A module without fields takes one free text under the same length limit that applies to a
  // whole set of answers.
  if (fields.length === 0) return { body: trimmedText(sent, 'body', ENTRY_CODE_POINTS) };
  const answers = cleanAnswers(fields, record(sent.answers, 'answers'));
  return answers ? { answers } : refuse('invalid_request');
}

function submit(call: Call) {
  const { state, me } = call;
  const found = moduleOf(call);
  const { module, role } = found;
  // Reports are filled by their sync key, so even the owner can't submit to one.
  if (module.report || (role !== 'owner' && role !== 'submitter')) refuse('forbidden');
  if (found.chat.frozen) refuse('group_frozen');
  const id = newId(call.ids.entry);
  // Cleaning comes before the comparison below, so a retry that writes "12,5" where the first try
  // wrote "12.5" counts as the same content.
  const content = contentOf(module, call.body);
  const earlier = module.entries.get(id);
  // The client picks the id, so a request can be repeated after a lost reply. The same content
  // from the same author succeeds without a second entry; anything else under that id is a
  // conflict. This precedes the state and limit checks, so a retry still succeeds once the module
  // is paused or full.
  if (earlier) {
    const isSame = JSON.stringify(earlier.content) === JSON.stringify(content);
    return isSame && earlier.authorId === me.id ? undefined : refuse('module_conflict');
  }
  if (!isActive(state, module)) refuse('module_inactive');
  const full = exceededLimit(state, found);
  if (full) refuse(full === 'module' ? 'module_full' : 'space_records_full');
  addEntry(state, found, { id, authorId: me.id, content });
  return undefined;
}

function decide(call: Call) {
  const { chat, module, role } = moduleOf(call);
  if (role !== 'owner' && role !== 'reviewer') refuse('forbidden');
  if (chat.frozen) refuse('group_frozen');
  const status = oneOf(call.body, 'status', ['approved', 'rejected']);
  const entry = module.entries.get(call.ids.entry ?? '') ?? refuse('not_found');
  // Nobody decides on their own entry, and that includes the owner.
  if (entry.authorId === call.me.id) refuse('forbidden');
  if (!isActive(call.state, module)) refuse('module_inactive');
  // A decision is final: a second one is a conflict, even with the same status.
  if (entry.status !== 'pending') refuse('module_conflict');
  entry.status = status;
  changed(call.state, chat);
  return undefined;
}
