/**
 * Saves a chat's storage and retention settings. The server takes both values in one request, so
 * the changes of a chat run one at a time, each based on the values that the previous one sent.
 */
import type { ChatId } from '#/base/ids';
import { perOwner } from '#/base/perOwner';
import { createKeyedSerial } from '#/base/serial';
import { isWaiting, type Wait, waitFor } from '#/base/wait';
import type { Engine } from '#/engine/types';
import type { StorageChoice } from '#/model/records';

export interface HistorySettings {
  retention: number | null;
  storage: StorageChoice | null;
}

/** After this long, a pass is sure to have read the saved values. */
const READ_BACK_MS = 30_000;

interface Sent {
  /** Earlier values, which a list that was read before our changes may still show. */
  outdated: HistorySettings[];
  now: HistorySettings;
  /** Until it ends, the list may show them. */
  readBack: Wait;
}

interface Saver {
  inTurn: ReturnType<typeof createKeyedSerial>;
  /** The last values that the server accepted, by chat id. */
  sent: Map<string, Sent>;
}

const saverOf = perOwner((): Saver => ({ inTurn: createKeyedSerial(), sent: new Map() }));

function knownSettings(engine: Engine, chatId: ChatId): HistorySettings {
  const settings = engine.state.knownChats.get(chatId)?.settings;
  return { retention: settings?.retention ?? null, storage: settings?.storage ?? null };
}

const isEqual = (a: HistorySettings, b: HistorySettings) =>
  a.retention === b.retention && a.storage === b.storage;

export function saveSettings(
  engine: Engine,
  chatId: ChatId,
  change: Partial<HistorySettings>,
): Promise<void> {
  const saver = saverOf(engine);
  const { api, check } = engine.sendOwner();
  return saver.inTurn(chatId, async () => {
    check();
    const known = knownSettings(engine, chatId);
    const last = saver.sent.get(chatId);
    const recent = last && isWaiting(last.readBack) ? last : undefined;
    const isOutdated = recent?.outdated.some((old) => isEqual(old, known));
    const from = recent && isOutdated ? recent.now : known;
    const now = { ...from, ...change };
    await api.setSettings(chatId, now.retention, now.storage);
    const outdated = [...(recent?.outdated ?? []), known, from].filter((old) => !isEqual(old, now));
    saver.sent.set(chatId, { outdated, now, readBack: waitFor(READ_BACK_MS) });
  });
}
