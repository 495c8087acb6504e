/**
 * Brings one conversation's store in step with the server: clears, pulls, changes, expiry. What
 * must wait for nothing is tested without waiting, so that quiet chats cost a pass nothing.
 */
import type { E2EEError } from '#/crypto/E2EEError';
import type { ControlMessage } from '#/crypto/types';
import { reportable } from '#/crypto/unopenedReports';
import { withReplaced } from '#/engine/history/historyPaging';
import { readGroupHistory } from '#/engine/history/sharedHistory';
import { withMessages, withRow } from '#/engine/rows';
import { handledControls } from '#/engine/sealed/handledControls';
import { openSealedCopies } from '#/engine/sealed/sealedCopies';
import { newerStored } from '#/engine/sync/keptView';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation, KeptMessage } from '#/model/records';
import { fromServer } from '#/store/pins';
import type { LocalStore } from '#/store/types';
import { markUnopened } from '#/store/unopenedMessages';
import { withRows } from '#/store/withRows';
import { readClearedThrough } from './checkpoints';
import { fetchedOf, setFetched } from './fetched';
import { newestStored } from './goneHere';
import { mediaKeeper, NotKeptError } from './mediaKeeper';
import { fetchOwed, type Opener, storeThenAck } from './pullHistory';
import { applyChanges, mayDeleteIn } from './storedChanges';

const PAGE = 100;
const RECHECK_MS = 60_000;
const NOT_KEPT_MS = 30 * 60_000;
const FAILED_MAX_MS = 60_000;

export const clearedKey = (chatId: string) => `cleared:${chatId}`;

/** The chat's preview moved or its history changed: the open chat reads it again. */
function setPreview(engine: Engine, chatId: string, message: KeptMessage | undefined) {
  const { devicePreviews, loadedRev } = engine.state;
  if (message) devicePreviews.set(chatId, message);
  else devicePreviews.delete(chatId);
  loadedRev.delete(chatId);
}

export const needsClear = (engine: Engine, { id, clearedSeq = 0 }: Conversation) =>
  clearedSeq > 0 && engine.state.appliedClear.get(id) !== clearedSeq;

/** Follows a clear that happened elsewhere. After a failure the next pass tries again. */
export async function applyClear(engine: Engine, store: LocalStore, chat: Conversation) {
  const cleared = chat.clearedSeq ?? 0;
  const { api, setChats } = engine.input;
  await readGroupHistory(store, chat, api.serverNow() ?? 0);
  const applied = Number(await store.getMeta(clearedKey(chat.id))) || 0;
  if (applied < cleared) {
    await withRows(chat.id, async () => {
      // Mostly all of it: one step then, where thousands would hold up every chat.
      if ((await store.maxSeq(chat.id)) <= cleared) return store.clear(chat.id);
      for (const { id, seq } of await store.list(chat.id)) {
        if (seq <= cleared) await store.removeById(chat.id, id);
      }
    });
    await store.setMeta(clearedKey(chat.id), String(cleared));
    setPreview(engine, chat.id, await newestStored(store, chat.id));
    engine.state.historyPages.delete(chat.id);
    setChats((rows) =>
      withRow(rows, chat.id, (row) => {
        const left = row.messages.filter(({ seq }) => seq === undefined || seq > cleared);
        return left.length === row.messages.length ? row : withMessages(row, left);
      }),
    );
  }
  engine.state.appliedClear.set(chat.id, cleared);
}

async function previewFromStore(engine: Engine, store: LocalStore, chatId: string, seq: number) {
  const known = engine.state.devicePreviews.get(chatId);
  if ((known?.seq ?? 0) >= seq) return false;
  const newer = await newerStored(store, chatId, known);
  if (newer) setPreview(engine, chatId, newer);
  return newer !== undefined;
}

/** Nothing to pull, and no own copy that could have come into the store meanwhile. */
export function isInStep(engine: Engine, run: SyncRun, chat: Conversation): boolean {
  const fetched = engine.state.fetchedSeq.get(chat.id);
  return (
    fetched !== undefined &&
    chat.lastSeq <= fetched &&
    !chat.refetch &&
    !chat.changes &&
    Date.now() >= (run.previewRecheckUntil.get(chat.id) ?? 0)
  );
}

interface Heard {
  control: ControlMessage;
  row: KeptMessage;
}

/** Opens sealed copies and remembers what came of it, for after they are stored. */
function listenWhileOpening(engine: Engine, chatId: string) {
  const enc = engine.input.e2ee!;
  const controls: Heard[] = [];
  const failed: { id: string; error: E2EEError }[] = [];
  const opener: Opener = {
    begin: () => enc.begin(),
    commit: () => enc.flush(),
    abort: () => enc.discard(),
    open: (rows) => {
      for (const row of rows) if (row.control) engine.state.handledControlIds.add(row.id);
      return openSealedCopies(
        enc,
        rows,
        (error, row) => {
          engine.input.onE2EEError?.(error, chatId);
          failed.push({ id: row.id, error });
        },
        (row, control) => controls.push({ row, control }),
      );
    },
  };
  return { opener, controls, failed };
}

async function applyReports(engine: Engine, store: LocalStore, chatId: string, heard: Heard[]) {
  const { state, input } = engine;
  for (const { row, control } of heard) {
    state.handledControlIds.add(row.id);
    if (control.t !== 'unopened' || !input.meId) continue;
    const marked = await markUnopened(store, chatId, input.meId, row.senderId, control.ids);
    if (marked.length === 0) continue;
    const preview = state.devicePreviews.get(chatId);
    setPreview(engine, chatId, marked.find(({ id }) => id === preview?.id) ?? preview);
  }
}

async function pull(engine: Engine, run: SyncRun, store: LocalStore, chat: Conversation) {
  const { api } = engine.input;
  const refetch = chat.refetch === true;
  const fetched = await fetchedOf(engine, store, chat.id);
  const clearedThrough = refetch ? await readClearedThrough(store, chat.id) : 0;
  const page = (before: number) => api.messages(chat.id, before, PAGE, run.signal);
  const owed = await fetchOwed(page, { refetch, fetched, clearedThrough }, PAGE);
  return { fetched, rows: fromServer(chat, owed) };
}

/** True when the rows on screen must be made again. */
async function syncDevice(engine: Engine, run: SyncRun, store: LocalStore, chat: Conversation) {
  const { state, input } = engine;
  const { api } = input;
  if (!state.fetchedSeq.has(chat.id)) {
    await fetchedOf(engine, store, chat.id);
    const newest = await newestStored(store, chat.id);
    if (newest) state.devicePreviews.set(chat.id, newest);
  }
  const known = state.fetchedSeq.get(chat.id) ?? 0;
  if (chat.lastSeq <= known && !chat.refetch) {
    const isFresh = Date.now() < (run.previewRecheckUntil.get(chat.id) ?? 0);
    return isFresh && previewFromStore(engine, store, chat.id, known);
  }
  // Without its keys this device can't open them: they wait at the server.
  if (chat.e2ee && !input.e2ee) return false;

  const { fetched, rows } = await pull(engine, run, store, chat);
  if (chat.refetch && rows.length === 0) {
    await api.ack(chat.id, chat.lastSeq);
    return false;
  }
  const heard = chat.e2ee ? listenWhileOpening(engine, chat.id) : undefined;
  let reacted = false;
  const newest = await storeThenAck(chat.id, rows, {
    store,
    ack: api.ack,
    opener: heard?.opener,
    saveMedia: mediaKeeper(chat.id, store, (id) => {
      if (isFull(run, chat.id)) throw new NotKeptError('no room a moment ago');
      return api.mediaRaw(id, run.signal);
    }),
    onReaction: (message) => {
      engine.showStored(chat.id, message);
      reacted = true;
    },
    async onStored(message) {
      for (const { id, error } of heard?.failed ?? []) {
        if (reportable(error, input.meId!)) engine.unopened.note(chat.id, id, error.device!);
      }
      if (message && message.seq > (await readClearedThrough(store, chat.id))) {
        const preview = state.devicePreviews.get(chat.id);
        setPreview(engine, chat.id, preview && preview.seq > message.seq ? preview : message);
      }
      await applyReports(engine, store, chat.id, heard?.controls ?? []);
    },
  });
  await learnLastControl(engine, store, chat);

  const top = rows.reduce((seq, row) => Math.max(seq, row.seq), 0);
  const now = state.fetchedSeq.get(chat.id) ?? 0;
  setFetched(engine, store, chat.id, Math.max(fetched, chat.lastSeq, now, top));
  run.previewRecheckUntil.set(chat.id, Date.now() + RECHECK_MS);
  const isNewer = await previewFromStore(engine, store, chat.id, chat.lastSeq);
  return isNewer || newest !== undefined || reacted;
}

/** After a restart only the store knows that the chat's last message is a hidden one. */
async function learnLastControl(engine: Engine, store: LocalStore, chat: Conversation) {
  const { handledControlIds, devicePreviews } = engine.state;
  const last = chat.last;
  if (!chat.e2ee || !last || handledControlIds.has(last.id)) return;
  if (devicePreviews.get(chat.id)?.id === last.id) return;
  for (const id of await handledControls(store, chat.id)) handledControlIds.add(id);
}

async function syncChanges(engine: Engine, run: SyncRun, store: LocalStore, chat: Conversation) {
  if (!chat.changes) return false;
  const { api } = engine.input;
  const { changes, upto } = await api.changes(chat.id, run.signal);
  const messages = await applyChanges(store, chat.id, changes, mayDeleteIn(chat));
  if (messages.length > 0) showChanged(engine, chat.id, messages);
  // Last: when its answer gets lost, these changes do not come again.
  if (upto > 0) await api.ackChanges(chat.id, upto);
  return messages.length > 0;
}

function showChanged(engine: Engine, chatId: string, messages: KeptMessage[]) {
  const changed = new Map(messages.map((message) => [message.id, message]));
  const { historyPages, devicePreviews } = engine.state;
  const cache = historyPages.get(chatId);
  if (cache) historyPages.set(chatId, withReplaced(cache, changed));
  const preview = devicePreviews.get(chatId);
  setPreview(engine, chatId, (preview && changed.get(preview.id)) ?? preview);
}

function noteFailure(engine: Engine, run: SyncRun, { id, lastSeq }: Conversation, error: unknown) {
  const before = run.deviceFailures.get(id);
  const n = (before?.n ?? 0) + 1;
  const isNotKept = error instanceof NotKeptError;
  if (isNotKept && !run.notKeptShown) {
    run.notKeptShown = true;
    engine.notice(t('shared.file.notKept'));
  }
  const wait = isNotKept ? NOT_KEPT_MS : Math.min(FAILED_MAX_MS, 3000 * 2 ** (n - 1));
  const at = isNotKept && isFull(run, id) ? before!.at : Date.now() + wait;
  run.deviceFailures.set(id, { n, at, isFull: isNotKept, lastSeq });
}

function isFull(run: SyncRun, chatId: string): boolean {
  const failure = run.deviceFailures.get(chatId);
  return failure?.isFull === true && Date.now() < failure.at;
}

/** Where only an attachment found no room, new messages come all the same. */
export function isHeldBack(run: SyncRun, { id, lastSeq }: Conversation): boolean {
  const failure = run.deviceFailures.get(id);
  if (!failure || Date.now() >= failure.at) return false;
  return !failure.isFull || lastSeq <= failure.lastSeq;
}

/**
 * Pulls and applies what the server keeps for this device. A chat that fails waits, the others go
 * on: gives "failed" then, else whether the rows must be made again.
 */
export async function syncKeptChat(
  engine: Engine,
  run: SyncRun,
  store: LocalStore,
  chat: Conversation,
): Promise<boolean | 'failed'> {
  try {
    const hasNews = await syncDevice(engine, run, store, chat);
    const hasChanges = await syncChanges(engine, run, store, chat);
    run.deviceFailures.delete(chat.id);
    return hasNews || hasChanges;
  } catch (error) {
    if (!run.signal.aborted) noteFailure(engine, run, chat, error);
    // Some of it may have been stored.
    engine.state.forceMerge = true;
    return 'failed';
  }
}

export const keptSeconds = (chat: Conversation) => chat.settings?.effective.retention ?? 0;

/** Removes what is older than the chat keeps messages, by the server's clock. */
export async function pruneDevice(engine: Engine, store: LocalStore, chat: Conversation) {
  const now = engine.input.api.serverNow();
  if (keptSeconds(chat) <= 0 || now === null) return;
  await readGroupHistory(store, chat, now);
  const before = new Date(now - keptSeconds(chat) * 1000).toISOString();
  const removed = await withRows(chat.id, () => store.pruneBefore(chat.id, before));
  if (removed > 0) setPreview(engine, chat.id, await newestStored(store, chat.id));
}
