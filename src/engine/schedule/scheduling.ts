/**
 * Scheduled messages. The server keeps and sends those of plain chats. Those of encrypted chats
 * wait in the device schedule, and are sent through the outbox under the same id.
 */
import { ApiError, abortError, isAbortError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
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
import { hasUnreadPin, sendTarget } from '#/engine/sendTarget';
import { markRow } from '#/engine/sync/mergeChats';
import type { Engine, Scheduling } from '#/engine/types';
import { bodyTooLong } from '#/model/chats/limits';
import type { Conversation } from '#/model/records';
import { setScheduledOnDevice } from '#/net/servers/leaveWarning';
import type { ScheduledMessage } from '#/net/types';
import { asScheduled, byTime, DEVICE_SCHEDULE_LIMIT } from './deviceSchedule';
import { withDeviceScheduled } from './deviceScheduled';
import { scheduleProblem } from './scheduleRules';

/** One operation, bound to the account and to the queues that it began with. */
interface ScheduleWork {
  /**
   * Aborts when the owner of this work ends. `schedule` below is undefined if the engine had no
   * device schedule at the start.
   */
  readonly signal: AbortSignal;
  readonly schedule?: DeviceSchedule;
  /**
   * Throws if the owner has ended or either queue was replaced. `valid` looks at the owner alone
   * and returns a boolean, for places that should stop quietly.
   */
  check(): void;
  valid(): boolean;
  handOff: HandOff;
}

/**
 * These local refusals use the same error type and codes as the server's, so scheduleErrorKey
 * finds a text for them wherever they arose.
 */
const invalid = (message: string) => new ApiError(400, 'invalid_request', message);
const gone = () => new ApiError(404, 'not_found', 'scheduled message no longer exists');

function checkTime(sendAt: Date) {
  if (scheduleProblem(sendAt)) throw invalid('that time cannot be used');
}

function checkTarget({ blocked, frozen }: ScheduleTarget) {
  const message = 'cannot send to this conversation';
  if (blocked) throw new ApiError(403, 'blocked', message);
  if (frozen) throw new ApiError(403, 'group_frozen', message);
}

/**
 * Only a direct chat can be blocked this way, and the user's own member entry is ignored. A
 * blocked member of a group does not stop the message.
 */
const isBlocked = (engine: Engine, { kind, members }: Conversation) =>
  kind === 'direct' &&
  members.some(({ userId, blocked }) => blocked && userId !== engine.input.meId);

/** Undefined if the chat is unknown or not encrypted. */
function targetOf(engine: Engine, chatId: ChatId): ScheduleTarget | undefined {
  const chat = engine.state.knownChats.get(chatId);
  return chat?.e2ee
    ? { blocked: isBlocked(engine, chat), frozen: Boolean(chat.frozen) }
    : undefined;
}

/**
 * Call this before the first await of an operation. It remembers the current owner and queue
 * objects, and `check` compares them by identity after later awaits, so work begun for one account
 * cannot carry on in the queues of the next. It throws at once if the owner has already ended.
 */
function beginWork(engine: Engine): ScheduleWork {
  const owner = engine.sendOwner();
  const { outbox, schedule } = engine.queues;
  const check = () => {
    owner.check();
    const isSame = engine.queues.outbox === outbox && engine.queues.schedule === schedule;
    if (!isSame) throw abortError('scheduled handoff cancelled');
  };
  // Passed to the device schedule, which calls it for an entry that is to be sent. It stores the
  // message in the outbox under the same id, and returns a function that starts the sending, so
  // the caller decides when that happens.
  const handOff: HandOff = async ({ id, chatId, body, replyTo }) => {
    check();
    const target = targetOf(engine, chatId);
    // Refuses before anything is stored if the chat is not known to be encrypted.
    if (!schedule || !target) throw new NotSynced();
    checkTarget(target);
    const afterSeq = lastSeqOf(engine, chatId);
    const createdAt = new Date().toISOString();
    const item = { chatId, id, text: body, replyTo, afterSeq, createdAt };
    await outbox.keep(item, check);
    check();
    return () => {
      // Asks `valid` instead of calling `check`: if the owner has ended by now, sending is skipped
      // without an error, and the message has already been kept in the outbox.
      if (owner.valid()) engine.parts.texts.sendKept(item, owner);
    };
  };
  check();
  return { signal: owner.signal, schedule, check, valid: owner.valid, handOff };
}

/**
 * Undefined means that the message does not wait on this device. The callers then turn to the
 * server.
 */
async function findEntry({ schedule, check }: ScheduleWork, id: MessageId) {
  const entry = (await schedule?.list())?.find((one) => one.id === id);
  check();
  return entry;
}

async function listScheduled(
  engine: Engine,
  chatId: ChatId,
  signal?: AbortSignal,
): Promise<ScheduledMessage[]> {
  const { schedule, check } = beginWork(engine);
  const isEncrypted = engine.state.knownChats.get(chatId)?.e2ee;
  const session = engine.input.api.scheduleSession();
  const onServer = await session.scheduled(chatId, signal).catch((error) => {
    // Offline, an encrypted chat still lists the messages that wait on this device.
    if (!isEncrypted || error instanceof ApiError || isAbortError(error)) throw error;
    return [];
  });
  check();
  // Remembers the chat of each id the server lists. checkPlain needs it, because a change names
  // only the message and not its chat.
  for (const { id } of onServer) engine.parts.scheduling.chatOf.set(id, chatId);
  if (!isEncrypted) return onServer;
  const onDevice = ((await schedule?.list()) ?? []).filter((entry) => entry.chatId === chatId);
  check();
  // An encrypted chat can have messages in both places, since those scheduled before encryption
  // was turned on are still on the server.
  return [...onServer, ...onDevice.map(asScheduled)].toSorted(byTime);
}

async function scheduleOnDevice(
  engine: Engine,
  ...[chatId, id, text, sendAt, replyTo]: Parameters<ScheduleApi['schedule']>
) {
  const work = beginWork(engine);
  const { schedule, check } = work;
  const body = text.trim();
  if (!schedule || !body || bodyTooLong(body)) throw invalid('this message cannot be scheduled');
  checkTime(sendAt);
  const entry = { id, chatId, body, replyTo, sendAt: sendAt.toISOString() };
  // Leaves out an entry with the same id, so scheduling a message again does not count it twice:
  // in a full schedule that already holds it, the others are one below the limit.
  const others = (await schedule.list()).filter(({ id }) => id !== entry.id);
  if (others.length >= DEVICE_SCHEDULE_LIMIT) {
    throw new ApiError(409, 'schedule_limit', 'too many waiting messages');
  }
  check();
  await schedule.put(entry);
  check();
  await engine.parts.scheduling.refresh(work.valid);
  return asScheduled(entry);
}

/** The server must never get a new text for an encrypted chat. */
function checkPlain(engine: Engine, id: MessageId) {
  if (hasUnreadPin(engine)) throw new NotSynced();
  const chatId = engine.parts.scheduling.chatOf.get(id);
  // The server never listed it, so it waited on this device and has been sent.
  if (!chatId) throw gone();
  // Catches a message that was scheduled while the chat was plain and is changed after encryption
  // was turned on.
  if (engine.state.knownChats.get(chatId)?.e2ee) {
    throw new ApiError(403, 'e2ee_required', 'the server cannot send in an encrypted chat');
  }
}

async function reschedule(
  engine: Engine,
  id: MessageId,
  { body, sendAt }: { body?: string; sendAt?: Date },
) {
  const work = beginWork(engine);
  const entry = await findEntry(work, id);
  if (!entry) {
    // Only a new text is checked. A change of time alone carries nothing secret, so it may go to
    // the server for an encrypted chat too.
    if (body !== undefined) checkPlain(engine, id);
    return engine.input.api.reschedule(id, { body, sendAt });
  }
  if (sendAt) checkTime(sendAt);
  // Spreading false or undefined adds nothing, so a field that was not given keeps its stored
  // value. A new time also clears `failed`, which puts a missed message back among the waiting
  // ones.
  const patch = {
    ...(body !== undefined && { body }),
    ...(sendAt && { sendAt: sendAt.toISOString(), failed: undefined }),
  };
  const isThere = await work.schedule?.update(id, patch);
  work.check();
  // It was sent while the change waited for its turn.
  if (!isThere) throw gone();
  await engine.parts.scheduling.refresh(work.valid);
  return asScheduled({ ...entry, ...patch });
}

async function cancelScheduled(engine: Engine, id: MessageId) {
  const work = beginWork(engine);
  if (!(await findEntry(work, id))) {
    await engine.input.api.cancelScheduled(id);
    return;
  }
  // The entry was found a moment ago but may have been sent since. Then nothing is removed and the
  // caller learns that the cancellation came too late.
  const isThere = await work.schedule?.remove(id);
  work.check();
  if (!isThere) throw gone();
  await engine.parts.scheduling.refresh(work.valid);
}

async function sendScheduled(engine: Engine, id: MessageId) {
  const work = beginWork(engine);
  if (!(await findEntry(work, id))) {
    await engine.input.api.sendScheduled(id);
    return;
  }
  const isSent = await work.schedule?.sendNow(id, work.handOff, work.check);
  if (!isSent) throw gone();
  work.check();
  await engine.parts.scheduling.refresh(work.valid);
}

/**
 * Sends what is due on this device. It returns quietly when there is no schedule or encryption, or
 * while no chats are known, since targetOf could not find a target for any entry then.
 */
async function sendDueScheduled(engine: Engine) {
  const { e2ee } = engine.input;
  if (!engine.queues.schedule || !e2ee || engine.state.knownChats.size === 0) return;
  // Tested before beginWork, which would throw for an owner that has ended.
  if (!engine.sendOwner().valid()) return;
  const work = beginWork(engine);
  try {
    // Receives the clock and the target lookup as functions, so both can be read afresh for a
    // later entry of the same run.
    const isChanged = await work.schedule!.runDue(
      Date.now,
      (chatId) => targetOf(engine, chatId),
      work.handOff,
      work.check,
    );
    work.check();
    if (isChanged) await engine.parts.scheduling.refresh(work.valid);
  } catch (error) {
    // An error after the owner has ended is dropped, because it no longer concerns the current
    // account.
    if (!work.valid()) return;
    // Other messages may have been sent before this one failed.
    await engine.parts.scheduling.refresh(work.valid);
    throw error;
  }
}

function createScheduleApi(engine: Engine): ScheduleApi {
  return {
    scheduled: (chatId, signal) => listScheduled(engine, chatId, signal),
    scheduleSession() {
      // Ties later reads to the owner at the time the session was opened. listScheduled begins new
      // work on each call and would by itself accept a new owner, so `check` runs before and after
      // it.
      const { signal, check } = beginWork(engine);
      return {
        signal,
        async scheduled(chatId, abort) {
          check();
          const list = await listScheduled(engine, chatId, abort);
          check();
          return list;
        },
      };
    },
    async schedule(...message) {
      const chat = sendTarget(engine, message[0]);
      // Called only for its check: it throws if the owner has ended, before either route is taken.
      beginWork(engine);
      if (!chat) throw new NotSynced();
      return chat.e2ee
        ? scheduleOnDevice(engine, ...message)
        : engine.input.api.schedule(...message);
    },
    reschedule: (id, change) => reschedule(engine, id, change),
    cancelScheduled: (id) => cancelScheduled(engine, id),
    sendScheduled: (id) => sendScheduled(engine, id),
  };
}

export function createScheduling(engine: Engine): Scheduling {
  let shown: readonly DeviceScheduleEntry[] = [];

  // Failed entries stay in `shown`, but are left out of the device count and of the list given to
  // `onDeviceSchedule`, as they no longer wait for a time.
  function publish(entries: readonly DeviceScheduleEntry[]) {
    shown = entries;
    const waiting = entries.filter(({ failed }) => !failed);
    setScheduledOnDevice(waiting.length);
    engine.input.onDeviceSchedule?.(waiting.map(({ id, sendAt }) => ({ id, sendAt })));
  }

  async function refresh(valid = () => true) {
    const { schedule } = engine.queues;
    if (!schedule) return;
    // A failure only affects counts and reminders, and the next change of the schedule reads it
    // again.
    const entries = await schedule.list().catch(() => undefined);
    // The read took time, so its result is dropped if it failed, if the owner ended or if the
    // schedule was replaced meanwhile. The old counts then stay as they were.
    if (!entries || !valid() || engine.queues.schedule !== schedule) return;
    engine.input.setChats((rows) =>
      mapKeeping(rows, (row) =>
        markRow(row, (marked) =>
          withDeviceScheduled(marked, engine.state.knownChats.get(row.id), entries),
        ),
      ),
    );
    publish(entries);
  }

  return {
    chatOf: new Map(),
    scheduleApi: createScheduleApi(engine),
    refresh,
    entries: () => shown,
    // Resets the published entries and the count, but does not touch the stored schedule.
    clear: () => publish([]),
    sendDueScheduled: () => sendDueScheduled(engine),
  };
}
