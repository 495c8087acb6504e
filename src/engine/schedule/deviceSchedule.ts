/**
 * Scheduled messages of encrypted chats. The server can't seal them, so they wait on this device. A
 * due message is added to the outbox, then removed from this list, and only then sent, so it is
 * sent exactly once wherever the app is killed.
 */

import type { ChatId, MessageId } from '#/base/ids';
import { asRecord, parseList } from '#/base/json';
import { createStoredList, isStoredEntry, type Meta } from '#/engine/device/storedList';
import type {
  DeviceSchedule,
  DeviceScheduleEntry,
  DeviceScheduleFailure,
  HandOff,
  Outbox,
  ScheduleTarget,
} from '#/engine/queues.types';
import type { ScheduledMessage } from '#/net/types';

const KEY = 'device-scheduled';

/** Over all chats, failed ones included. */
export const DEVICE_SCHEDULE_LIMIT = 100;
/** A message that is overdue by more than this is not sent automatically. */
const DEVICE_LATE_MS = 15 * 60_000;
/** How long one that can't be sent stays in the list. */
const DEVICE_KEEP_MS = 7 * 24 * 3_600_000;

type TargetOf = (chatId: ChatId) => ScheduleTarget | undefined;
type Decision = 'send' | 'drop' | DeviceScheduleFailure;

/** Undefined if nothing is due. */
export function decide(
  entry: DeviceScheduleEntry,
  now: number,
  targetOf: TargetOf,
): Decision | undefined {
  const late = now - Date.parse(entry.sendAt);
  if (late < 0) return undefined;
  const target = targetOf(entry.chatId);
  if (!target || entry.failed) return late > DEVICE_KEEP_MS ? 'drop' : undefined;
  if (late > DEVICE_LATE_MS) return 'missed';
  if (target.blocked) return 'blocked';
  return target.frozen ? 'frozen' : 'send';
}

export function asScheduled({ chatId, ...entry }: DeviceScheduleEntry): ScheduledMessage {
  return { ...entry, conversationId: chatId };
}

export const byTime = (a: { sendAt: string }, b: { sendAt: string }) =>
  Date.parse(a.sendAt) - Date.parse(b.sendAt);

const without = (entries: DeviceScheduleEntry[], id: MessageId) =>
  entries.filter((entry) => entry.id !== id);

/** Doesn't wait for a change of the schedule, which may itself be waiting for the outbox. */
export async function scheduledIds(store: Pick<Meta, 'getMeta'>): Promise<ReadonlySet<unknown>> {
  return new Set(parseList(await store.getMeta(KEY)).map((entry) => asRecord(entry).id));
}

export function createDeviceSchedule(store: Meta, outbox: Pick<Outbox, 'discard'>): DeviceSchedule {
  const { list, change } = createStoredList<DeviceScheduleEntry>(
    store,
    KEY,
    isStoredEntry,
    'invalid device schedule',
  );
  let isRunning = false;

  /**
   * Changes or removes entries. One whose hand-over has failed may be in the outbox, too, from where
   * it would be sent as it was.
   */
  async function revise(
    isMeant: (entry: DeviceScheduleEntry) => boolean,
    patch?: Partial<DeviceScheduleEntry>,
  ): Promise<boolean> {
    let isThere = false;
    await change(async (entries) => {
      const meant = entries.filter(isMeant);
      isThere = meant.length > 0;
      for (const { id } of meant) await outbox.discard(id);
      if (!patch) return entries.filter((entry) => !meant.includes(entry));
      return entries.map((entry) => (meant.includes(entry) ? { ...entry, ...patch } : entry));
    });
    return isThere;
  }

  /** Decides in its turn, because the user may have moved or cancelled the message until then. */
  async function handle(
    id: MessageId,
    decideOn: (entry: DeviceScheduleEntry) => Decision | undefined,
    handOff: HandOff,
    check: () => void,
  ): Promise<boolean> {
    let start: (() => void) | undefined;
    let isChanged = false;
    await change(async (entries) => {
      const entry = entries.find((one) => one.id === id);
      const decision = entry && decideOn(entry);
      if (!entry || !decision) return entries;
      isChanged = true;
      if (decision === 'send') start = await handOff(entry);
      if (decision === 'drop') await outbox.discard(id);
      if (decision === 'send' || decision === 'drop') return without(entries, id);
      return entries.map((one) => (one === entry ? { ...one, failed: decision } : one));
    }, check);
    start?.();
    return isChanged;
  }

  return {
    list,
    put: (entry) => change((entries) => [...without(entries, entry.id), entry]),
    update: (id, patch) => revise((entry) => entry.id === id, patch),
    remove: (id) => revise((entry) => entry.id === id),
    async dropChat(chatId) {
      await revise((entry) => entry.chatId === chatId);
    },
    async runDue(now, targetOf, handOff, check) {
      if (isRunning) return false;
      isRunning = true;
      try {
        check();
        const decideOn = (entry: DeviceScheduleEntry) => decide(entry, now(), targetOf);
        const due = (await list()).filter(decideOn).toSorted(byTime);
        let isChanged = false;
        let failure: { error: unknown } | undefined;
        for (const { id } of due) {
          try {
            if (await handle(id, decideOn, handOff, check)) isChanged = true;
          } catch (error) {
            // One message that can't go out must not hold up those behind it.
            check();
            failure ??= { error };
          }
        }
        if (failure) throw failure.error;
        return isChanged;
      } finally {
        isRunning = false;
      }
    },
    sendNow: (id, handOff, check) => handle(id, () => 'send', handOff, check),
  };
}
