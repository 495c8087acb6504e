/**
 * Where a chat keeps its history and for how long. The server takes both values together, so the
 * changes of one chat wait for one another, and each starts from what the one before has sent.
 */
import { createKeyedSerial } from '#/base/serial';
import type { Engine } from '#/engine/types';
import type { StorageChoice } from '#/model/records';

export interface HistorySettings {
  retention: number | null;
  storage: StorageChoice | null;
}

/** After this time a pass has read what the server took. */
const FRESH_MS = 30_000;

interface Sent {
  /** What the server's list may still show, because our changes came after it was read. */
  outdated: HistorySettings[];
  now: HistorySettings;
  at: number;
}

interface Saver {
  inTurn: ReturnType<typeof createKeyedSerial>;
  /** By chat: what the server took last. */
  sent: Map<string, Sent>;
}

const savers = new WeakMap<Engine, Saver>();

function knownSettings(engine: Engine, chatId: string): HistorySettings {
  const settings = engine.state.knownChats.get(chatId)?.settings;
  return { retention: settings?.retention ?? null, storage: settings?.storage ?? null };
}

const isEqual = (a: HistorySettings, b: HistorySettings) =>
  a.retention === b.retention && a.storage === b.storage;

export function saveSettings(
  engine: Engine,
  chatId: string,
  change: Partial<HistorySettings>,
): Promise<void> {
  const saver: Saver = savers.get(engine) ?? { inTurn: createKeyedSerial(), sent: new Map() };
  savers.set(engine, saver);
  const { api } = engine.sendOwner();
  return saver.inTurn(chatId, async () => {
    const known = knownSettings(engine, chatId);
    const last = saver.sent.get(chatId);
    const recent = last && Date.now() - last.at < FRESH_MS ? last : undefined;
    const isOutdated = recent?.outdated.some((old) => isEqual(old, known));
    const from = recent && isOutdated ? recent.now : known;
    const now = { ...from, ...change };
    await api.setSettings(chatId, now.retention, now.storage);
    const outdated = [...(recent?.outdated ?? []), known, from].filter((old) => !isEqual(old, now));
    saver.sent.set(chatId, { outdated, now, at: Date.now() });
  });
}
