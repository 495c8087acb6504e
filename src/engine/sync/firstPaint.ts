/**
 * What is shown before the server answers: the saved chat list, the open chat's stored history and
 * the user's unsent messages. It never overwrites rows that a pass has published.
 */
import { asRecord, parseJson } from '#/base/json';
import { sleep } from '#/base/retry';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { loadGone, markGone } from '#/engine/device/goneHere';
import { storedHistory } from '#/engine/history/historyPaging';
import type { OutboxEntry } from '#/engine/queues.types';
import { inOrder, mapKeeping, withMessages, withPreviewTime } from '#/engine/rows';
import { outboxMessage } from '#/engine/sending/outboxMessage';
import type { Engine } from '#/engine/types';
import { checkedConversations } from '#/model/checks/conversations';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { keptView } from './keptView';
import { withoutPresence } from './presence';
import { publish } from './publish';
import type { SyncRun } from './runState';
import { SAVED_LIST } from './savedList';

export const SAVED_REMOVED = 'removedConversations';
export const SAVED_CLEARED = 'clearedActivity';

/** More rows than fit on any screen. */
const FIRST_SCREEN = 30;
const DRAWN_WITHIN_MS = 50;
const OPEN_CHAT_MESSAGES = 100;
const PREVIEWS_WITHIN_MS = 1500;

const isSuperseded = (run: SyncRun) => run.signal.aborted || run.live;

/** Undefined if nothing usable was saved; the first pass replaces a damaged entry. */
async function readSavedChats(store: LocalStore, key: string): Promise<Conversation[] | undefined> {
  const saved = parseJson(await store.getMeta(key));
  return Array.isArray(saved) ? checkedConversations(saved).map(withoutPresence) : undefined;
}

async function restoreRemoved(engine: Engine, run: SyncRun, store: LocalStore) {
  if (!engine.input.keepRemoved) return;
  const chats = await readSavedChats(store, SAVED_REMOVED);
  if (!chats || run.signal.aborted) return;
  engine.state.removedChats = new Map(chats.map((chat) => [chat.id, chat]));
}

async function restoreCleared(engine: Engine, run: SyncRun, store: LocalStore) {
  const times = asRecord(parseJson(await store.getMeta(SAVED_CLEARED)));
  const entries = await Promise.all(
    Object.entries(times).map(async ([id, at]) => {
      // Without its clear point, the chat's last message may show in the list.
      const through = await readClearedThrough(store, id).catch(() => 0);
      return { id, at, through };
    }),
  );
  if (run.signal.aborted) return;
  const { clearedActivity, clearedThrough } = engine.state;
  for (const { id, at, through } of entries) {
    if (typeof at === 'string' && !clearedActivity.has(id)) clearedActivity.set(id, at);
    if (!clearedThrough.has(id)) clearedThrough.set(id, through);
  }
}

/** The saved list with the newest stored messages, and the open chat's stored history. */
export async function showKept(engine: Engine, run: SyncRun): Promise<void> {
  const store = engine.input.local;
  const listed = run.restoredList;
  if (!store || !listed || isSuperseded(run)) return;
  const { removedChats, devicePreviews } = engine.state;
  const ids = new Set(listed.map(({ id }) => id));
  const removed = [...removedChats.values()].filter(({ id }) => !ids.has(id));
  const chats = [...listed, ...removed];
  const view = await keptView(store, chats, engine.input.activeId, OPEN_CHAT_MESSAGES);
  if (isSuperseded(run)) return;
  for (const chat of view.list.slice(listed.length)) {
    if (chat.last && !removedChats.get(chat.id)?.last) devicePreviews.set(chat.id, chat.last);
  }
  const { history } = view;
  // Offline, the older pages can only be loaded from here on.
  if (history) {
    const cache = storedHistory(history.messages, OPEN_CHAT_MESSAGES);
    engine.state.historyPages.set(history.id, cache);
  }
  // The first pass may have shown a newer list meanwhile.
  const kept = new Map(listed.map((chat, at) => [chat, view.list[at]!]));
  const newest = run.restoredList ?? listed;
  publish(
    engine,
    run,
    newest.map((chat) => kept.get(chat) ?? chat),
    history,
  );
}

async function paint(engine: Engine, run: SyncRun, saved: Conversation[]) {
  // Every chat needs store reads, so the top of a long list is shown without waiting for the rest.
  const { activeId } = engine.input;
  const top = saved.filter((chat, at) => at < FIRST_SCREEN || chat.pinned || chat.id === activeId);
  if (top.length < saved.length) {
    await paintChats(engine, run, top);
    await sleep(DRAWN_WITHIN_MS, run.signal);
  }
  await paintChats(engine, run, saved);
  restoreUnsent(engine, run);
}

async function paintChats(engine: Engine, run: SyncRun, saved: Conversation[]) {
  const { state, input } = engine;
  const store = input.local;
  const chats = await run.pins.apply(store ?? null, saved);
  if (store) await loadGone(store, chats, state.goneLists);
  if (isSuperseded(run)) return;
  const list = chats.map((chat) => markGone(chat, state));
  state.restoredChats = new Map(list.map((chat) => [chat.id, chat]));
  run.restoredList = list;
  // If the store fails or is slow, the list is shown without its stored previews.
  const kept = showKept(engine, run).then(
    () => true,
    () => false,
  );
  const timer = new AbortController();
  const late = sleep(PREVIEWS_WITHIN_MS, timer.signal).then(
    () => false,
    () => false,
  );
  const isShown = store ? await Promise.race([kept, late]) : false;
  timer.abort();
  if (!isShown && !isSuperseded(run)) publish(engine, run, list);
}

async function paintSaved(engine: Engine, run: SyncRun) {
  const store = engine.input.local;
  const [, saved] = await Promise.all([
    engine.queues.reads.load(),
    store && readSavedChats(store, SAVED_LIST),
    store && restoreRemoved(engine, run, store),
    store && restoreCleared(engine, run, store),
  ]);
  if (!store || !saved || isSuperseded(run)) return;
  run.savedList.restored(store, saved);
  await paint(engine, run, saved);
}

/**
 * Never rejects. If the store fails, the next pass calls this again: without a connection the saved
 * list is all that the user can see.
 */
export async function paintFirst(engine: Engine, run: SyncRun): Promise<void> {
  run.isPaintDue = false;
  await paintSaved(engine, run).catch(() => {
    run.isPaintDue = true;
  });
}

function withUnsent(engine: Engine, items: readonly OutboxEntry[]) {
  engine.input.setChats((rows) =>
    mapKeeping(rows, (row) => {
      // An own sealed message comes back without its text, which only the outbox has.
      const readable = row.messages.filter(({ locked }) => !locked);
      const shown = new Set(readable.map(({ id }) => id));
      const missing = items.filter(({ chatId, id }) => chatId === row.id && !shown.has(id));
      if (missing.length === 0) return row;
      const added = new Set(missing.map(({ id }) => id));
      const others = row.messages.filter(({ id }) => !added.has(id));
      const messages = inOrder([...others, ...missing.map(outboxMessage)]);
      return withPreviewTime(withMessages(row, messages));
    }),
  );
}

/** Shows the outbox's messages in their chats and schedules their resend. */
export async function restoreUnsent(engine: Engine, run: SyncRun): Promise<void> {
  run.isOutboxUnread = false;
  const items = await engine.parts.files.restore().catch(() => {
    run.isOutboxUnread = true;
  });
  if (!items?.length || run.signal.aborted) return;
  withUnsent(engine, items);
  engine.parts.texts.retryLeftSoon(run.signal);
}
