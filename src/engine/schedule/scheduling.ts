/**
 * Scheduled messages. The server keeps and sends those of plain chats; those of encrypted chats wait
 * in the device schedule and go out from here, through the outbox, under the id they waited with.
 */
import { ApiError, abortError, isAbortError } from '#/base/errors';
import { NotSynced } from '#/engine/chatErrors';
import type { ScheduleApi } from '#/engine/liveChats.types';
import type {
  DeviceSchedule,
  DeviceScheduleEntry,
  HandOff,
  ScheduleTarget,
} from '#/engine/queues.types';
import { mapKeeping } from '#/engine/rows';
import { lastSeqOf } from '#/engine/sending/ownRows';
import { markRow } from '#/engine/sync/mergeChats';
import type { Engine, Scheduling } from '#/engine/types';
import { bodyTooLong } from '#/model/chats/limits';
import type { Conversation } from '#/model/records';
import { setScheduledOnDevice } from '#/net/servers/leaveWarning';
import type { ScheduledMessage } from '#/net/types';
import { asScheduled, DEVICE_SCHEDULE_LIMIT } from './deviceSchedule';
import { withDeviceScheduled } from './deviceScheduled';
import { scheduleProblem } from './scheduleRules';

/** One operation, bound to the account and to the queues that it began with. */
interface ScheduleWork {
  readonly signal: AbortSignal;
  readonly schedule?: DeviceSchedule;
  check(): void;
  valid(): boolean;
  handOff: HandOff;
}

const invalid = (message: string) => new ApiError(400, 'invalid_request', message);

const byTime = (a: ScheduledMessage, b: ScheduledMessage) =>
  Date.parse(a.sendAt) - Date.parse(b.sendAt);

function checkTime(sendAt: Date) {
  if (scheduleProblem(sendAt)) throw invalid('that time cannot be used');
}

function checkTarget({ blocked, frozen }: ScheduleTarget) {
  const message = 'cannot send to this conversation';
  if (blocked) throw new ApiError(403, 'blocked', message);
  if (frozen) throw new ApiError(403, 'group_frozen', message);
}

export function createScheduling(engine: Engine): Scheduling {
  let shown: readonly DeviceScheduleEntry[] = [];

  const isBlocked = ({ kind, members }: Conversation) =>
    kind === 'direct' &&
    members.some(({ userId, blocked }) => blocked && userId !== engine.input.meId);

  /** Nothing for a chat that this device does not send for. */
  function targetOf(chatId: string): ScheduleTarget | undefined {
    const chat = engine.state.knownChats.get(chatId);
    return chat?.e2ee ? { blocked: isBlocked(chat), frozen: Boolean(chat.frozen) } : undefined;
  }

  function beginWork(): ScheduleWork {
    const owner = engine.sendOwner();
    const { outbox, schedule } = engine.queues;
    const check = () => {
      owner.check();
      const isSame = engine.queues.outbox === outbox && engine.queues.schedule === schedule;
      if (!isSame) throw abortError('scheduled handoff cancelled');
    };
    const handOff: HandOff = async ({ id, chatId, body, replyTo }) => {
      check();
      const target = targetOf(chatId);
      if (!outbox || !schedule || !target) throw new NotSynced();
      checkTarget(target);
      const afterSeq = lastSeqOf(engine, chatId);
      const createdAt = new Date().toISOString();
      await outbox.keep({ chatId, id, text: body, replyTo, afterSeq, createdAt }, check);
      check();
      return () => {
        if (!owner.valid()) return;
        engine.parts.texts.send(chatId, body, replyTo, { id }, owner).catch(() => {});
      };
    };
    check();
    return { signal: owner.signal, schedule, check, valid: owner.valid, handOff };
  }

  function publish(entries: readonly DeviceScheduleEntry[]) {
    shown = entries;
    const waiting = entries.filter(({ failed }) => !failed);
    setScheduledOnDevice(waiting.length);
    engine.input.onDeviceSchedule?.(waiting.map(({ id, sendAt }) => ({ id, sendAt })));
  }

  async function refresh(valid = () => true) {
    const { schedule } = engine.queues;
    if (!schedule) return;
    const entries = await schedule.list();
    if (!valid() || engine.queues.schedule !== schedule) return;
    engine.input.setChats((rows) =>
      mapKeeping(rows, (row) =>
        markRow(row, (marked) =>
          withDeviceScheduled(marked, engine.state.knownChats.get(row.id), entries),
        ),
      ),
    );
    publish(entries);
  }

  /** The change is made already: that its counts can't be shown now is no failure of it. */
  const showChange = (work: ScheduleWork) => refresh(work.valid).catch(() => {});

  async function findEntry({ schedule, check }: ScheduleWork, id: string) {
    const entry = (await schedule?.list())?.find((one) => one.id === id);
    check();
    return entry;
  }

  async function scheduled(chatId: string, signal?: AbortSignal): Promise<ScheduledMessage[]> {
    const { schedule, check } = beginWork();
    const isEncrypted = engine.state.knownChats.get(chatId)?.e2ee;
    const session = engine.input.api.scheduleSession();
    const onServer = await session.scheduled(chatId, signal).catch((error) => {
      if (!isEncrypted || error instanceof ApiError || isAbortError(error)) throw error;
      return [];
    });
    check();
    if (!isEncrypted) return onServer;
    const onDevice = ((await schedule?.list()) ?? []).filter((entry) => entry.chatId === chatId);
    check();
    return [...onServer, ...onDevice.map(asScheduled)].toSorted(byTime);
  }

  const scheduleHere: ScheduleApi['schedule'] = async (chatId, id, text, sendAt, replyTo) => {
    const work = beginWork();
    const { schedule, check } = work;
    const body = text.trim();
    if (!schedule || !body || bodyTooLong(body)) throw invalid('this message cannot be scheduled');
    checkTime(sendAt);
    const entry = { id, chatId, body, replyTo, sendAt: sendAt.toISOString() };
    const others = (await schedule.list()).filter(({ id }) => id !== entry.id);
    if (others.length >= DEVICE_SCHEDULE_LIMIT) {
      throw new ApiError(409, 'schedule_limit', 'too many waiting messages');
    }
    check();
    await schedule.put(entry);
    check();
    await showChange(work);
    return asScheduled(entry);
  };

  const scheduleApi: ScheduleApi = {
    scheduled,
    scheduleSession() {
      const { signal, check } = beginWork();
      return {
        signal,
        async scheduled(chatId, abort) {
          check();
          const list = await scheduled(chatId, abort);
          check();
          return list;
        },
      };
    },
    async schedule(...message) {
      const chat = engine.state.knownChats.get(message[0]);
      beginWork();
      if (!chat) throw new NotSynced();
      return chat.e2ee ? scheduleHere(...message) : engine.input.api.schedule(...message);
    },
    async reschedule(id, { body, sendAt }) {
      const work = beginWork();
      const entry = await findEntry(work, id);
      if (!entry) return engine.input.api.reschedule(id, { body, sendAt });
      if (sendAt) checkTime(sendAt);
      const patch = {
        ...(body !== undefined && { body }),
        ...(sendAt && { sendAt: sendAt.toISOString(), failed: undefined }),
      };
      await work.schedule?.update(id, patch);
      work.check();
      await showChange(work);
      return asScheduled({ ...entry, ...patch });
    },
    async cancelScheduled(id) {
      const work = beginWork();
      if (!(await findEntry(work, id))) {
        await engine.input.api.cancelScheduled(id);
        return;
      }
      await work.schedule?.remove(id);
      work.check();
      await showChange(work);
    },
    async sendScheduled(id) {
      const work = beginWork();
      if (!(await findEntry(work, id))) {
        await engine.input.api.sendScheduled(id);
        return;
      }
      const isSent = await work.schedule?.sendNow(id, work.handOff, work.check);
      if (!isSent) throw new ApiError(404, 'not_found', 'scheduled message no longer exists');
      work.check();
      await showChange(work);
    },
  };

  return {
    scheduleApi,
    refresh,
    entries: () => shown,
    clear: () => publish([]),
    async sendDueScheduled() {
      const { e2ee } = engine.input;
      if (!engine.queues.schedule || !e2ee || engine.state.knownChats.size === 0) return;
      if (!engine.sendOwner().valid()) return;
      const work = beginWork();
      try {
        const isChanged = await work.schedule!.runDue(Date.now, targetOf, work.handOff, work.check);
        work.check();
        if (isChanged) await showChange(work);
      } catch (error) {
        if (!work.valid()) return;
        // Some may have gone before the one that failed.
        await showChange(work);
        throw error;
      }
    },
  };
}
