/** The webhook of a module: its key, its JSON mapping, and deliveries that become entries. */

import { serverId } from '../../core/ids';
import { type Body, record, text } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type Call, route } from '../../core/routes';
import type { State } from '../../types';
import { spaceOfOwner } from '../access';
import {
  findModule,
  isActive,
  moduleOf,
  mustBeAttached,
  ownerChange,
  type PlacedModule,
} from '../modules/access';
import { cleanAnswers } from '../modules/answers';
import { addEntry, exceededLimit } from '../modules/entries';
import type { Answers, Mapping, Module } from '../modules/types';
import { deliveryRoutes, storeOnce } from './deliveries';
import { issueKey } from './keys';
import { asText, eventIdAt, isObject, parsePayload, textsByName, valueAt } from './payloads';
import type { Reason } from './types';

const MODULE = '/v1/spaces/:space/modules/:module';

export const moduleWebhookRoutes = [
  route(
    `POST ${MODULE}/webhook-key`,
    ownerChange((_call, module) => {
      mustBeAttached(module);
      // A module without questions gets no key, as there would be nothing to fill in.
      return module.fields.length > 0 ? issueKey(module.webhook) : refuse('invalid_request');
    }),
  ),
  route(
    `DELETE ${MODULE}/webhook-key`,
    ownerChange((_call, module) => {
      module.webhook.keyHash = undefined;
    }),
  ),
  route(
    `PUT ${MODULE}/webhook-mapping`,
    ownerChange(({ body }, module) => {
      // `mappingOf` refuses before the assignment, so a bad mapping leaves the present one in
      // force.
      module.mapping = mappingOf(body, module);
    }),
  ),
  route(
    `DELETE ${MODULE}/webhook-mapping`,
    ownerChange((_call, module) => {
      // Deliveries go back to the standard shape, with `/eventId` and `/answers`.
      module.mapping = undefined;
    }),
  ),
  route(`POST ${MODULE}/webhook-preview`, preview),
  ...deliveryRoutes('/v1/space-module-webhooks/:module', ({ state, ids }) => {
    const found = findModule(state, ids.module);
    return found && { webhook: found.module.webhook, deliver: (one) => deliver(state, found, one) };
  }),
];

function mappingOf(body: Body, module: Module): Mapping {
  const sent = record(body.mapping, 'mapping');
  const mapping = { eventId: text(sent, 'eventId'), fields: textsByName(sent, 'fields') };
  // Each required question needs an entry in the mapping; optional ones may be left out.
  const isComplete = module.fields.every(
    ({ id, required }) => !required || Object.hasOwn(mapping.fields, id),
  );
  return mapping.eventId && isComplete ? mapping : refuse('invalid_request');
}

type Event = { eventId: string; answers: Answers };

/**
 * Returns the event, or the reason for refusing it as a string, which callers tell apart with
 * `typeof`. With a mapping, `{ q1: '/order/name' }` takes the answer to q1 from `name` inside
 * `order`. Without one, the object at `/answers` is used, and anything else there is an
 * `invalid_payload`.
 */
function readEvent({ fields }: Module, payload: unknown, mapping?: Mapping): Event | Reason {
  const eventId = eventIdAt(payload, mapping?.eventId ?? '/eventId');
  if (!eventId) return 'invalid_event_id';
  const standard = valueAt(payload, '/answers');
  const values = mapping
    ? Object.entries(mapping.fields).map(([id, path]) => [id, valueAt(payload, path)] as const)
    : isObject(standard) && Object.entries(standard);
  if (!values) return 'invalid_payload';
  const sent = Object.fromEntries(values.map(([id, value]) => [id, asText(value)]));
  const answers = cleanAnswers(fields, sent);
  return answers ? { eventId, answers } : 'invalid_fields';
}

function preview(call: Call) {
  spaceOfOwner(call);
  const { module } = moduleOf(call);
  const payload = parsePayload(text(call.body, 'payload', 8192));
  // Uses the mapping in the request and not the saved one, so the owner can try it out first.
  // Nothing is stored, and the event id isn't remembered.
  const event = readEvent(module, payload, mappingOf(call.body, module));
  return typeof event === 'string' ? refuse('invalid_request', { message: event }) : event;
}

/** The entry counts as the owner's, who holds the key. */
function deliver(state: State, found: PlacedModule, payload: Body): Reason {
  const { chat, module } = found;
  // Comes before the payload is read, so a paused module gives this reason even for a malformed
  // event.
  if (!isActive(state, module) || chat.frozen) return 'module_paused';
  const event = readEvent(module, payload, module.mapping);
  if (typeof event === 'string') return event;
  const { eventId, answers } = event;
  // The cleaned answers are what is compared. Two payloads that differ only in parts the mapping
  // doesn't read count as the same event.
  return storeOnce(module.webhook, eventId, answers, () => {
    const full = exceededLimit(state, found);
    // Inside the callback, so a repeated event is still recognised when there is no room left. The
    // limit that was hit becomes part of the reason.
    if (full) return `${full}_full`;
    // Read at the moment of delivery, so after a handover new entries count as the new owner's.
    const authorId = chat.space.ownerId;
    addEntry(state, found, { id: serverId('m'), authorId, content: { answers } });
    return 'stored';
  });
}
