/** What must hold in a space, at any time and once all devices had a good connection for a while. */
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { canonicalText } from '#/spaces/core/sync/compacting';
import type { JsonObject } from '#/spaces/core/types';
import { type SpaceSoak, shownVersion, type Text, versionOf } from './writers';

/** The versions of a text that have arrived, in their order. */
const arrivedVersions = ({ log }: SpaceSoak, { id: textId, field }: Text) =>
  log
    .map(({ id, body }) => ({ id, op: decodeOp(body)! }))
    .filter(({ op }) => op.id === textId && field in (op.f as JsonObject))
    .map(({ id, op }) => ({ id, version: versionOf((op.f as JsonObject)[field]) }));

/**
 * Whoever types sees the last version, whatever happens to the ones on their way. Only one that a
 * killed app had posted, but not stored, may still arrive and replace it.
 */
export function shownProblems(soak: SpaceSoak): string[] {
  return soak.writers.flatMap(({ device: { space }, texts }) =>
    texts
      .filter(({ shownBy }) => space && shownBy === space)
      .map((text) => ({ text, shown: shownVersion(space!.getSnapshot().state, text) }))
      .filter(({ text, shown }) => shown !== text.last)
      .filter(({ text, shown }) => {
        const arrived = arrivedVersions(soak, text).find(({ version }) => version === shown);
        return !soak.forgotten.has(arrived?.id ?? '');
      })
      .map(({ text, shown }) => `${text.id} shows ${shown} instead of ${text.last}`),
  );
}

function deviceProblems({ devices, log }: SpaceSoak): string[] {
  return devices.flatMap(({ space, storedOutbox }, n) => {
    const { pending, confirmed } = space!.getSnapshot();
    return [
      pending.length > 0 && `device ${n} still has ${JSON.stringify(pending)}`,
      storedOutbox().length > 0 && `device ${n} still has stored operations`,
      confirmed.seq !== log.length && `device ${n} has read ${confirmed.seq} of ${log.length}`,
    ].filter((problem) => problem !== false);
  });
}

function textProblems(soak: SpaceSoak, text: Text): string[] {
  const { forgotten, devices } = soak;
  const written = arrivedVersions(soak, text);
  const known = written.filter(({ id }) => !forgotten.has(id)).map(({ version }) => version);
  const isOrdered = known.every((version, at) => at === 0 || version > known[at - 1]!);
  const end = shownVersion(devices[0]!.space!.getSnapshot().confirmed, text) ?? 0;
  const isOverwritten = forgotten.has(written.at(-1)?.id ?? '');
  return [
    ...(isOrdered ? [] : [`${text.id} came as ${known}`]),
    ...(end >= text.last || isOverwritten ? [] : [`${text.id} is ${end} instead of ${text.last}`]),
  ];
}

export function finalProblems(soak: SpaceSoak): string[] {
  const states = soak.devices.map(({ space }) => canonicalText(space!.getSnapshot().confirmed));
  const ids = new Set(soak.log.map(({ id }) => id));
  return [
    ...(new Set(states).size > 1 ? ['the devices differ'] : []),
    ...(ids.size < soak.log.length ? ['an operation came twice'] : []),
    ...deviceProblems(soak),
    ...soak.writers.flatMap(({ texts }) => texts.flatMap((text) => textProblems(soak, text))),
  ];
}
