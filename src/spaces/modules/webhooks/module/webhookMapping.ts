/** The standard request of a module's webhook, and mappings from a sender's own JSON. */
import type { ModuleField, WebhookMapping } from '#/net/types';
import { getModuleAnswer } from '#/spaces/modules/fields/moduleAnswers';
import type { WebhookPayloadPath } from '#/spaces/modules/webhooks/payloadPaths';

export const EMPTY_MAPPING: WebhookMapping = { eventId: '', fields: {} };

/**
 * Written in the form that normalized gives, so "delivery_id" and "Event-ID" both match. The names
 * have equal rank: a sample with two of them is ambiguous.
 */
const EVENT_ID_NAMES = ['eventid', 'eventuuid', 'deliveryid', 'webhookid'];

/**
 * A choice without options gives an empty text.
 */
function exampleAnswer({ kind, label, options }: ModuleField): string {
  if (kind === 'number') return '1';
  if (kind === 'date') return '2026-01-01';
  return kind === 'choice' ? (options?.[0] ?? '') : label;
}

export function moduleWebhookExample(fields: readonly ModuleField[]): string {
  const answers = Object.fromEntries(fields.map((field) => [field.id, exampleAnswer(field)]));
  return JSON.stringify({ eventId: 'example-001', answers }, null, 2);
}

export const mappedPath = (mapping: WebhookMapping, fieldId: string) =>
  getModuleAnswer(mapping.fields, fieldId) ?? '';

export const eventIdPaths = (paths: readonly WebhookPayloadPath[]) =>
  paths.filter(({ kind }) => kind !== 'boolean');

/**
 * Keeps letters and digits of any script, so a label in non-Latin letters doesn't shrink to
 * nothing. "Tanggal 11" and "tanggal_11" both become "tanggal11".
 */
const normalized = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');

/**
 * Empty both for no match and for several, since a guess between two keys could map the wrong
 * value.
 */
function uniqueMatch(paths: readonly WebhookPayloadPath[], names: string[]): string {
  const [match, another] = paths.filter(({ key }) => names.includes(normalized(key)));
  return match && !another ? match.path : '';
}

/** Fills in what isn't chosen yet, wherever exactly one key of the sample has a fitting name. */
export function suggestWebhookMapping(
  paths: readonly WebhookPayloadPath[],
  fields: readonly ModuleField[],
  current: WebhookMapping,
): WebhookMapping {
  // A plain "id" is tried last: {"delivery_id":1,"id":2} gives "/delivery_id", but two event names
  // at once fall through to "/id".
  const ids = eventIdPaths(paths);
  // Mapped fields drop out first, so the merge below can't replace them. Fields without a match
  // add no entry.
  const suggested = fields
    .filter(({ id }) => !mappedPath(current, id))
    .map(({ id, label }) => [id, uniqueMatch(paths, [normalized(id), normalized(label)])])
    .filter(([, path]) => path);
  return {
    eventId: current.eventId || uniqueMatch(ids, EVENT_ID_NAMES) || uniqueMatch(ids, ['id']),
    fields: Object.fromEntries([...Object.entries(current.fields ?? {}), ...suggested]),
  };
}

/**
 * Needs one mapped field even when none is required, so a module without fields never has a
 * complete mapping.
 */
export const isMappingComplete = (mapping: WebhookMapping, fields: readonly ModuleField[]) =>
  !!mapping.eventId &&
  fields.some(({ id }) => mappedPath(mapping, id)) &&
  fields.every(({ id, required }) => !required || mappedPath(mapping, id));
