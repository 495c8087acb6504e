/**
 * Messages that the server has not confirmed, kept across restarts. A message is added before its
 * first post, and removed only when it is known to have arrived or the user discards it. A change that
 * the store can't take, because it is full, stays in memory and is saved as soon as possible.
 */
import { decodeFilePayload } from '#/crypto/filePayload';
import { createStoredList, isStoredEntry, type Meta } from '#/engine/device/storedList';
import type { Outbox, OutboxItem } from '#/engine/queues.types';
import { splitPreview } from '#/model/bodies/linkPreview';
import { shareFields } from '#/model/bodies/shareBody';
import { dayLabel, hhmm } from '#/model/messages/dayLabels';
import type { MessageRow } from '#/model/records';
import { fileContent } from './fileJobs';

/** The key of the separate outbox for unsent space operations. */
export const SPACE_OUTBOX = 'space-outbox';

const isSameMessage = (a: OutboxItem, b: OutboxItem) =>
  a.chatId === b.chatId &&
  a.text === b.text &&
  a.replyTo === b.replyTo &&
  Boolean(a.forwarded) === Boolean(b.forwarded);

type Change = (items: OutboxItem[]) => OutboxItem[];

const withChanges = (items: OutboxItem[], changes: Change[]) =>
  changes.reduce((changed, change) => change(changed), items);

export function createOutbox(store: Meta, key = 'outbox'): Outbox {
  const stored = createStoredList<OutboxItem>(store, key, isStoredEntry, 'invalid outbox');
  /** Not written yet. */
  let unsaved: Change[] = [];

  /** Writes what is unsaved, and then this change, which is given up if that fails. */
  async function changeStored(next: Change = (items) => items, check?: () => void) {
    let written: Change[] = [];
    await stored.change((items) => {
      written = unsaved;
      return next(withChanges(items, written));
    }, check);
    unsaved = unsaved.filter((change) => !written.includes(change));
  }

  function change(next: Change) {
    unsaved = [...unsaved, next];
    return changeStored();
  }

  async function save() {
    if (unsaved.length === 0) return;
    await changeStored().catch(() => {
      // The changes stay in memory, and every pass tries again.
    });
  }

  const without =
    (isDropped: (item: OutboxItem) => boolean): Change =>
    (items) =>
      items.filter((item) => !isDropped(item));
  const dropWhere = (isDropped: (item: OutboxItem) => boolean) => change(without(isDropped));

  return {
    save,
    async list() {
      await save();
      return withChanges(await stored.list(), unsaved);
    },
    add: (item) => change((items) => [...items.filter(({ id }) => id !== item.id), item]),
    keep: (item, check) =>
      changeStored((items) => {
        const known = items.find(({ id }) => id === item.id);
        if (!known) return [...items, item];
        if (!known.rejected && isSameMessage(known, item)) return items;
        throw new Error('scheduled handoff conflicts with an existing outbox message');
      }, check),
    remove: (id) => dropWhere((item) => item.id === id),
    discard: (id) => changeStored(without((item) => item.id === id)),
    reject: (id) =>
      change((items) =>
        items.map((item) =>
          item.id === id && !item.rejected ? { ...item, rejected: true } : item,
        ),
      ),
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

function contentOf({ text: body, mediaId }: OutboxItem): Pick<MessageRow, 'kind' | 'text'> {
  const file = mediaId === undefined ? null : decodeFilePayload(body);
  if (file) return fileContent({ ...file, type: file.mime }, file.caption);
  const { text, preview } = splitPreview(body);
  return { ...shareFields(body), text, ...(preview && { linkPreview: preview }) };
}

/** The row that shows an entry after a restart: a message that waits to be sent again. */
export function outboxMessage(item: OutboxItem): MessageRow {
  const { id, replyTo, forwarded, rejected, afterSeq } = item;
  const createdAt = new Date(item.createdAt);
  return {
    id,
    from: 'me',
    ...contentOf(item),
    day: dayLabel(createdAt),
    time: hhmm(createdAt),
    status: 'failed',
    ...(rejected && { rejected }),
    ...(replyTo && { replyTo }),
    ...(forwarded && { forwarded: true }),
    ...(afterSeq !== undefined && { afterSeq }),
  };
}
