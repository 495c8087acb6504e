/**
 * Messages that the server has not confirmed, kept across restarts. A message is added before its
 * first post, and removed only when it is known to have arrived or the user discards it. Whoever
 * removes an entry thereby cancels its sending.
 */
import type { MessageId } from '#/base/ids';
import { isSameList } from '#/base/lists';
import { createStoredList, isStoredEntry, type Meta } from '#/engine/device/storedList';
import type { Outbox, OutboxEntry, OutboxItem, SendProgress } from '#/engine/queues.types';
import { scheduledIds } from '#/engine/schedule/deviceSchedule';
import type { LocalStore } from '#/store/types';

export const OUTBOX = 'outbox';
/** The key of the separate outbox for unsent space operations. */
export const SPACE_OUTBOX = 'space-outbox';

const isSameMessage = (a: OutboxItem, b: OutboxItem) =>
  a.chatId === b.chatId &&
  a.text === b.text &&
  a.replyTo === b.replyTo &&
  Boolean(a.forwarded) === Boolean(b.forwarded);

type Entries = readonly OutboxEntry[];
/** Applied to the entries in memory, and again to those in the store. */
type Change = (entries: Entries) => OutboxEntry[];

const without =
  (isDropped: (item: OutboxItem) => boolean): Change =>
  (entries) =>
    entries.filter((entry) => !isDropped(entry));

const adding =
  (item: OutboxItem): Change =>
  (entries) => [...entries.filter(({ id }) => id !== item.id), item];

/** For an account without a store. */
function memoryOnly(): Meta {
  let saved: string | null = null;
  return {
    getMeta: async () => saved,
    async setMeta(_, text) {
      saved = text;
    },
  };
}

export function createOutbox(
  store: Meta & Partial<Pick<LocalStore, 'wipeCount'>> = memoryOnly(),
  key = OUTBOX,
): Outbox {
  const stored = createStoredList<OutboxItem>(store, key, isStoredEntry, 'invalid outbox');
  let entries: Entries = [];
  let isLoaded = false;
  /** Changes that are not in the store yet. */
  let unsaved: Change[] = [];
  let wipes = store.wipeCount;

  /**
   * What was in memory before the device's history was wiped must not get back into the store. It can
   * still be sent until the app ends.
   */
  function dropWiped() {
    if (store.wipeCount === wipes) return;
    wipes = store.wipeCount;
    // Nothing is left to load.
    isLoaded = true;
    unsaved = [];
  }

  /** Entries that were added before keep what is known of their sending. */
  function takeStored(items: Entries) {
    const known = new Map(entries.map((entry) => [entry.id, entry]));
    entries = items.map((item) => known.get(item.id) ?? item);
    isLoaded = true;
  }

  /** Writes what is unsaved, and then this change, which is given up if that fails. */
  async function write(next: Change = (items) => [...items], check?: () => void) {
    let written: Change[] = [];
    await stored.change(async (items) => {
      // The user may still cancel or change what the device's schedule lists, so that isn't sent yet.
      const scheduled = isLoaded ? undefined : await scheduledIds(store);
      dropWiped();
      written = unsaved;
      const latest = written.reduce<OutboxItem[]>((changed, change) => change(changed), items);
      if (!isLoaded) takeStored(latest.filter(({ id }) => !scheduled?.has(id)));
      return next(latest);
    }, check);
    unsaved = unsaved.filter((change) => !written.includes(change));
  }

  async function change(next: Change) {
    dropWiped();
    const changed = next(entries);
    // Every history that is read confirms messages, most of which have left the outbox long ago.
    if (isLoaded && isSameList(entries, changed)) return;
    entries = changed;
    unsaved = [...unsaved, next];
    await write();
  }

  function mark(id: MessageId, progress: SendProgress) {
    entries = entries.map((entry) => (entry.id === id ? { ...entry, ...progress } : entry));
  }

  async function load() {
    if (!isLoaded) await write();
  }

  async function save() {
    if (unsaved.length === 0) return;
    await write().catch(() => {
      // The changes stay in memory, and every pass tries again.
    });
  }

  const update: Outbox['update'] = (id, next) =>
    change((items) => items.map((item) => (item.id === id ? next(item) : item)));

  const dropWhere = (isDropped: (item: OutboxItem) => boolean) => change(without(isDropped));

  return {
    load,
    save,
    mark,
    entries: () => entries,
    async list() {
      await save();
      await load();
      return entries;
    },
    add(item, progress) {
      const saving = change(adding(item));
      if (progress) mark(item.id, progress);
      return saving;
    },
    async keep(item, check) {
      await write((items) => {
        const known = items.find(({ id }) => id === item.id);
        if (!known) return [...items, item];
        if (!known.rejected && isSameMessage(known, item)) return [...items];
        throw new Error('scheduled handoff conflicts with an existing outbox message');
      }, check);
    },
    async discard(id) {
      const discarding = without((item) => item.id === id);
      await write(discarding);
      entries = discarding(entries);
    },
    remove: (id) => dropWhere((item) => item.id === id),
    update,
    reject: (id) => update(id, (item) => (item.rejected ? item : { ...item, rejected: true })),
    dropChat: (chatId) => dropWhere((item) => item.chatId === chatId),
    async forget(ids) {
      const confirmed = new Set(ids);
      await dropWhere(({ id }) => confirmed.has(id));
    },
    place: (lastSeqOf) =>
      change((items) =>
        items.map((item) => {
          const afterSeq = item.afterSeq === undefined ? lastSeqOf(item.chatId) : undefined;
          return afterSeq === undefined ? item : { ...item, afterSeq };
        }),
      ),
  };
}
