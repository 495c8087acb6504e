/** The row that shows an entry of the outbox. */
import type { OutboxEntry } from '#/engine/queues.types';
import { splitPreview } from '#/model/bodies/linkPreview';
import { shareFields } from '#/model/bodies/shareBody';
import { dayLabel, hhmm } from '#/model/messages/dayLabels';
import type { MessageRow } from '#/model/records';
import { choicesOf } from './choicesOf';
import { fileContent } from './fileJobs';
import { keptId } from './keptFiles';

/**
 * A file's row content comes from the file, with a mediaId only if its copy is kept. For a text,
 * the split text comes after the shared fields, so it replaces any text among them.
 */
function contentOf(entry: OutboxEntry): Pick<MessageRow, 'kind' | 'text'> {
  const { id, text: body, file, isKept } = entry;
  if (file) return { ...fileContent(file, body), ...(isKept && { mediaId: keptId(id) }) };
  const { text, preview } = splitPreview(body);
  return { ...shareFields(body), text, ...(preview && { linkPreview: preview }) };
}

/** An entry that still waits after a restart shows as failed. */
export function outboxMessage(entry: OutboxEntry): MessageRow {
  // The state is set by the outbox's mark, in memory only, so an entry read back after a restart
  // has none. A rejected entry shows as failed even while its state is held or sending.
  const { id, state, rejected, afterSeq } = entry;
  const createdAt = new Date(entry.createdAt);
  return {
    id,
    from: 'me',
    ...contentOf(entry),
    ...choicesOf(entry),
    day: dayLabel(createdAt),
    time: hhmm(createdAt),
    status: (state === 'held' || state === 'sending') && !rejected ? 'sending' : 'failed',
    ...(rejected && { rejected }),
    ...(afterSeq !== undefined && { afterSeq }),
  };
}
