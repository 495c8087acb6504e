/**
 * What members do in the soak of a space. Each text has one device that writes it, and carries the
 * number of its version, so that the log and the screens show whether an old one came back.
 */
import * as build from '#/spaces/core/ops/builders';
import { decodeOp } from '#/spaces/core/ops/opFormat';
import type { JsonObject, NotesState } from '#/spaces/core/types';
import { pick } from '#test/simulation/random';
import type { SpaceDevice } from '#test/simulation/spaceDevice';
import type { SpaceMembers } from '#test/simulation/spaceMembers';

export interface Text {
  kind: 'note' | 'item' | 'task';
  id: string;
  field: 'title' | 'body' | 'text';
  /** The version that must be there in the end. A kill takes back what the store didn't have. */
  last: number;
  /** The controller that sent the last version, and must show it. */
  shownBy?: SpaceDevice['space'];
}

export interface Writer {
  device: SpaceDevice;
  texts: Text[];
}

export interface SpaceSoak extends SpaceMembers {
  writers: Writer[];
  /** The number of texts that were typed, and the newest version. */
  versions: number;
  /** Operations that a killed app has posted but not stored. They may still arrive. */
  forgotten: Set<string>;
}

export type Action = (soak: SpaceSoak, writer: Writer) => void;

const PAUSE_MS = 700;
const STORE_FULL_MAX_MS = 30_000;
const WRITE_MAX_MS = 400;

export const versionOf = (value: unknown) => Number(/^v(\d+)$/.exec(String(value))?.[1] ?? 0);

export function shownVersion({ notes, items, tasks }: NotesState, { kind, id, field }: Text) {
  const record = { note: notes, item: items, task: tasks }[kind].get(id);
  return record && versionOf((record as unknown as JsonObject)[field]);
}

const run = ({ device: { space } }: Writer, { op }: build.BuiltOp) =>
  // A killed app can't send it.
  void space?.send(op).catch(() => {});

function typeIn(soak: SpaceSoak, writer: Writer, text: Text): void {
  const { space } = writer.device;
  // Nobody can write in a line that isn't on the screen.
  if (!space || shownVersion(space.getSnapshot().state, text) === undefined) return;
  soak.versions += 1;
  Object.assign(text, { last: soak.versions, shownBy: space });
  run(writer, build.putEntity(text.kind, text.id, { [text.field]: `v${soak.versions}` }));
}

/** With pauses, after each of which the editor sends what was typed. */
export const type: Action = (soak, writer) => {
  const text = pick(soak.world.random, writer.texts);
  for (let n = 0; n < 5; n++) setTimeout(() => typeIn(soak, writer, text), n * PAUSE_MS);
};

export const typeInSeveral: Action = (soak, writer) => {
  for (let n = 0; n < 5; n++) typeIn(soak, writer, pick(soak.world.random, writer.texts));
};

export const addRecord: Action = (soak, writer) => {
  const { space } = writer.device;
  if (!space) return;
  const last = ++soak.versions;
  const line = build.addChecklistItem(writer.texts[0]!.id, `v${last}`, last);
  const task = build.createTask({ title: `v${last}` });
  const isLine = soak.world.random() < 0.5;
  writer.texts.push({
    ...(isLine ? { kind: 'item', field: 'text' } : { kind: 'task', field: 'title' }),
    id: isLine ? line.id : task.id,
    last,
    shownBy: space,
  });
  run(writer, isLine ? line : task);
};

/** Everybody ticks everything. */
export const tickSeveral: Action = ({ world: { random } }, writer) => {
  const { space } = writer.device;
  for (let n = 0; n < 6 && space; n++) {
    const { items, tasks } = space.getSnapshot().state;
    const [line, task] = [items, tasks].map((table) => pick(random, [...table.keys(), undefined]));
    const done = random() < 0.6;
    if (line) run(writer, build.updateChecklistItem(line, { done }));
    if (task) run(writer, build.setTaskDone(task, done));
  }
};

export const runJob: Action = (_, { device }) => {
  // A killed app can't finish it.
  device.runJob(build.createTask({ title: 'From a chat' }).op).catch(() => {});
};

export const reopen: Action = (_, { device }) => device.reopen();

export const fillStore: Action = ({ world }, { device }) =>
  device.fillStore(world.random() * STORE_FULL_MAX_MS);

export const slowStore: Action = ({ world }, { device }) => {
  device.writeMs = Math.max(0, (world.random() - 0.5) * 2 * WRITE_MAX_MS);
};

export const start: Action = (_, { device }) => device.start();

export const kill: Action = ({ log, forgotten }, { device, texts }) => {
  if (!device.space) return;
  const stored = device.storedOutbox();
  for (const id of device.unsentIds())
    if (!stored.some((entry) => entry.id === id)) forgotten.add(id);
  const known = [...stored.map(({ text }) => text), ...log.map(({ body }) => body)].map(decodeOp);
  for (const text of texts) {
    const kept = known.filter((op) => op?.id === text.id);
    text.last = Math.max(0, ...kept.map((op) => versionOf((op!.f as JsonObject)[text.field])));
  }
  device.kill();
};
