/** What must hold in a space, at any time and once all devices had a good connection for a while. */
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { canonicalText } from '#/spaces/core/sync/compacting';
import type { JsonObject } from '#/spaces/core/types';
import { type SpaceSoak, shownVersion, type Text, versionOf, type Writer } from './writers';

/** Whoever types sees the last version, whatever happens to the ones on their way. */
export function shownProblems({ device: { space }, texts }: Writer): string[] {
  if (!space) return [];
  const { state } = space.getSnapshot();
  return texts
    .filter(({ shownBy }) => shownBy === space)
    .filter((text) => shownVersion(state, text) !== text.last)
    .map((text) => `${text.id} shows ${shownVersion(state, text)} instead of ${text.last}`);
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

function textProblems({ log, forgotten, devices }: SpaceSoak, text: Text): string[] {
  const written = log
    .map(({ id, body }) => ({ id, op: decodeOp(body)! }))
    .filter(({ op }) => op.id === text.id && text.field in (op.f as JsonObject))
    .map(({ id, op }) => ({ id, version: versionOf((op.f as JsonObject)[text.field]) }));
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
