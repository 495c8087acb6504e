/*
 * Measures what the backup format adds to bare encryption, in time and in held memory. One run
 * sends 50 attachments from `createBackup` through an in-memory pipe to `restoreBackup`, both
 * working at once. `putMedia`, called on the restoring side, closes a round of the clock, times
 * the bare cipher on the same bytes and samples the memory. Both benches share the figures of that
 * single run.
 */
import { randomBytes } from 'node:crypto';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { newBackupCode } from '#/backup/file/backupCode';
import { createBackup } from '#/backup/file/createBackup';
import { restoreBackup } from '#/backup/file/restoreBackup';
import { crypto } from '#/platform/crypto';
import { memoryStore } from '#test/memoryStore';
import { chat, message } from '#test/sampleRecords';
import { type Bench, medianOf, type Ratio } from './measure';

const ATTACHMENTS = 50;
const ATTACHMENT_BYTES = 4_000_000;

setFlagsFromString('--expose-gc');
/**
 * The flag reaches only contexts created after it is set, so `gc` is fetched from a new one.
 */
const collectGarbage: () => void = runInNewContext('gc');

function bytesInUse() {
  // The first collection only schedules the release of array buffers; the second waits for it.
  collectGarbage();
  collectGarbage();
  return process.memoryUsage().arrayBuffers;
}

/** Hands each chunk straight to the reader, so that nothing but the code under test holds bytes. */
function createPipe() {
  // Without a transformer and with the default queues, a write settles once the reader asks for
  // data, so writer and reader must run at the same time.
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const [reader, writer] = [readable.getReader(), writable.getWriter()];
  let unread: Uint8Array = new Uint8Array(0);
  async function read(length: number) {
    // A read gives at most the rest of one chunk: of 10 bytes, `read(4)` returns 4 and `read(8)`
    // the other 6. At the end of the stream `value` is undefined and the result is empty.
    if (unread.length === 0) unread = (await reader.read()).value ?? unread;
    const bytes = unread.subarray(0, length);
    unread = unread.subarray(length);
    return bytes;
  }
  return { read, write: (chunk: Uint8Array) => writer.write(chunk), close: () => writer.close() };
}

/** Every attachment is a round: its way through the streams, then the bare cipher. */
async function writeAndRead() {
  const bytes = randomBytes(ATTACHMENT_BYTES);
  const [key, nonce] = [randomBytes(32), randomBytes(12)];
  const rows = Array.from({ length: ATTACHMENTS }, (_, at) =>
    message({ seq: at + 1, media: { id: `f${at}`, name: 'f', mime: 'x/y', size: bytes.length } }),
  );
  // `bytes` exists by now, so the 4 MB that the source hands out for each attachment are not
  // counted.
  const atStart = bytesInUse();
  const rounds: Ratio[] = [];
  let peakBytes = 0;
  let resumedAt = performance.now();
  async function putMedia() {
    const pausedAt = performance.now();
    // The clock is stopped here, so neither this cipher nor the garbage collection below counts as
    // time of the backup.
    crypto.aesGcmOpen(key, nonce, nonce, crypto.aesGcmSeal(key, nonce, nonce, bytes));
    const baseline = performance.now() - pausedAt;
    rounds.push({ measured: pausedAt - resumedAt, baseline, unit: 'ms' });
    peakBytes = Math.max(peakBytes, bytesInUse() - atStart);
    resumedAt = performance.now();
  }

  const { read, write, close } = createPipe();
  const account = { userId: 'u0', code: newBackupCode() };
  const source = { ...memoryStore(rows), getMedia: async () => ({ mime: 'x/y', bytes }) };
  const context = () => ({ chats: [chat({ lastSeq: ATTACHMENTS })], serverNow: null });
  const [result] = await Promise.all([
    restoreBackup({ ...memoryStore(), putMedia }, { ...account, context, read }),
    createBackup(source, { ...account, chatIds: ['c1'], write }).then(close),
  ]);
  if (!result.complete || result.attachments !== ATTACHMENTS) throw new Error('not restored');
  return { time: medianOf(rounds), peakBytes };
}

let run: ReturnType<typeof writeAndRead> | undefined;
const figures = () => (run ??= writeAndRead());

export const benches: Bench[] = [
  {
    name: 'writing and reading a backup of 200 MB against the cipher alone',
    limit: 1.3,
    ratio: async () => (await figures()).time,
  },
  {
    name: 'memory held by its writer and reader together against one record',
    limit: 6,
    async ratio() {
      const { peakBytes } = await figures();
      return { measured: peakBytes / 1e6, baseline: ATTACHMENT_BYTES / 1e6, unit: 'MB' };
    },
  },
];
