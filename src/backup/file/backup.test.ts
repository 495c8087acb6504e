/*
 * Checks the backup format and the full round trip: `backUp` collects what `createBackup` writes
 * as a list of chunks, and `restore` joins such a list and feeds it to `restoreBackup` as a file.
 * Since a chunk is either the header or one record, a test can damage, drop, swap or add records
 * by editing the list. Sample rows get their id, text and seq from one number, so results can be
 * compared by range. Many expected counts rest on pages of 200 rows, written newest first.
 */
import { createDecipheriv, hkdfSync } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { concatBytes, readU32, toHex, u32be } from '#/crypto/bytes';
import type { SyncedConversation } from '#/engine/liveChats.types';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from '#/store/openLocalStore';
import { memoryStore } from '#test/memoryStore';
import { chat, message, NOW } from '#test/sampleRecords';
import { keyOf, newBackupCode, normalizeBackupCode } from './backupCode';
import { type BackupOptions, type BackupSource, createBackup } from './createBackup';
import { MAX_BODY_BYTES, RECORD, startWriting, toJson } from './records';
import { type RestoreOptions, type RestoreTarget, restoreBackup } from './restoreBackup';
import { fromFile } from './rows';

const CODE = '01234-56789-ABCDE-FGHJK-MNPQR';
/**
 * The key for `CODE` and a salt of sixteen bytes of 7. If the derivation, its label or the normal
 * form of a code changes, this no longer matches, and existing backups could not be opened.
 */
const KEY_VECTOR = 'ba13e3d04fccefb37ddc9fb0efb60a5ad21468d264182a15967bdb5239b5a962';
const now = NOW.getTime();
const row = (seq: number, more: Partial<KeptMessage> = {}) =>
  message({ id: `m${seq}`, seq, body: `text ${seq}`, ...more });
const rows = (count: number) => Array.from({ length: count }, (_, at) => row(at + 1));
const withFile = (seq: number) =>
  row(seq, { kind: 'file', media: { id: `f${seq}`, name: 'a.bin', mime: 'x/y', size: 3 } });
/**
 * The media id is the one that `withFile(seq)` refers to, and the default bytes end in the seq, so
 * attachments can be told apart.
 */
const fileOf = (seq: number, bytes = Uint8Array.of(1, 2, seq)) => ({
  mediaId: `f${seq}`,
  seq,
  createdAt: row(seq).createdAt,
  mime: 'x/y',
  bytes,
});

/** The header and the records, one chunk each. */
async function backUp(store: BackupSource, options: Partial<BackupOptions> = {}) {
  const chunks: Uint8Array[] = [];
  const write = (chunk: Uint8Array) => void chunks.push(chunk);
  const content = { userId: 'u0', chatIds: ['c1'], code: CODE, write };
  return { chunks, tally: await createBackup(store, { ...content, ...options }) };
}

function restore(
  store: RestoreTarget,
  chunks: Uint8Array[],
  more: Partial<RestoreOptions> & { in?: Partial<SyncedConversation>; serverNow?: null } = {},
) {
  const file = concatBytes(...chunks);
  let at = 0;
  // A `lastSeq` of 1000 lies above every seq used in these tests, so rows are refused for their
  // position only when a test narrows the chat through `in`.
  const chats = [{ ...chat({ lastSeq: 1000 }), ...more.in }];
  return restoreBackup(store, {
    userId: 'u0',
    code: CODE,
    // Leaving `serverNow` out gives the fixed time. Only an explicit null reaches the restore as
    // an unknown time.
    context: () => ({ chats, serverNow: more.serverNow === null ? null : now }),
    // Reads in sequence, as from a file. `subarray` stops at the end of the data, so a read past
    // it gives fewer bytes than asked for, or none, and doesn't throw.
    read(length) {
      at += length;
      return file.subarray(at - length, at);
    },
    ...more,
  });
}

/**
 * `with` returns a copy, so the chunks that several tests share stay intact. XOR with 3 always
 * changes the byte: the header's version byte 1 becomes 2.
 */
const flipped = (bytes: Uint8Array, at: number) => bytes.with(at, bytes.at(at)! ^ 3);

describe('the code and the format', () => {
  it('forgives spelling, but no other characters or lengths', () => {
    expect(newBackupCode()).toMatch(/^([0-9A-HJKMNP-TV-Z]{5}-){4}[0-9A-HJKMNP-TV-Z]{5}$/);
    expect(normalizeBackupCode('ol234 56789\nabcde-fghjkmnpqi')).toBe('0123456789ABCDEFGHJKMNPQ1');
    // One character too few, one too many, and a U, which the alphabet lacks.
    for (const code of [CODE.slice(1), `${CODE}0`, CODE.replace('A', 'U')]) {
      expect(() => keyOf(code, new Uint8Array(16))).toThrow('backup: bad_code');
    }
  });

  // Decrypts with Node's own crypto and a label spelled out here, so a change to the app's helpers
  // or constants can't alter both sides at once. The store is empty, so just the account and end
  // records follow the header.
  it('writes what an independent reader of the format expects', async () => {
    expect(toHex(keyOf(CODE, new Uint8Array(16).fill(7)))).toBe(KEY_VECTOR);
    const { chunks } = await backUp(memoryStore(), { createdAt: '2025-01-02T03:04:05.000Z' });
    const [header, ...records] = chunks.map((chunk) => Buffer.from(chunk));
    expect(header!.toString('latin1', 0, 5)).toBe('QMBK\x01');
    const secret = CODE.replaceAll('-', '');
    const key = hkdfSync('sha256', secret, header!.subarray(5, 21), 'quelmor-backup-v1', 32);
    const texts = records.map((record, index) => {
      // The length prefix counts what follows it, the 16-byte tag included, but not its own 4
      // bytes.
      expect(readU32(record, 0)).toBe(record.length - 4);
      // The record's index goes into both the nonce and the authenticated data, next to the whole
      // header. This ties a record to its place and to its file.
      const nonce = concatBytes(new Uint8Array(8), u32be(index));
      const cipher = createDecipheriv('aes-256-gcm', Buffer.from(key), nonce);
      cipher.setAAD(concatBytes(header!, u32be(index))).setAuthTag(record.subarray(-16));
      return `${cipher.update(record.subarray(4, -16))}${cipher.final()}`;
    });
    expect(texts).toEqual([
      '\x01{"userId":"u0","createdAt":"2025-01-02T03:04:05.000Z"}',
      '\x04{"chats":0,"messages":0,"attachments":0}',
    ]);
  });
});

describe('backing up and restoring', () => {
  it('brings every readable row and attachment into an empty database, once', async () => {
    const opened = row(232, {
      enc: true,
      secure: true,
      replyTo: 'm1',
      reactions: { '👍': ['u1'] },
    });
    const source = openLocalStore('backup-source');
    // Seqs 1 to 233 belong in a backup: 230 plain rows, two with files and one that arrived
    // encrypted but has been opened. The control row, the deleted one and the one still sealed
    // must be left out. The count is above 200, so it takes more than one page.
    await source.put('c1', [
      ...rows(230),
      withFile(231),
      { ...opened, fromDevice: 'd1' },
      withFile(233),
      row(234, { control: true }),
      row(235, { deleted: true }),
      row(236, { enc: true, sealed: 'x' }),
    ]);
    await source.putMedia('c1', fileOf(231));
    // The repeated 'c1' is written once, and 'empty' has no rows and so doesn't count as a chat.
    // Row 233 is kept although its file isn't stored, hence one attachment.
    const { chunks, tally } = await backUp(source, { chatIds: ['c1', 'empty', 'c1'] });
    expect(tally).toEqual({ chats: 1, messages: 233, attachments: 1 });

    const target = openLocalStore('backup-target');
    const once = await restore(target, chunks);
    expect(once).toMatchObject({ restored: 233, attachments: 1, chatIds: ['c1'], complete: true });
    // The opened row comes back without its `fromDevice`, which is not carried over.
    expect(await target.list('c1', 999)).toEqual([
      ...rows(230),
      withFile(231),
      opened,
      withFile(233),
    ]);
    expect(await target.getMedia('f231')).toEqual({ mime: 'x/y', bytes: fileOf(231).bytes });
    const again = await restore(target, chunks);
    expect(again).toMatchObject({ restored: 0, existing: 233, attachments: 0, chatIds: [] });
  });

  it('walks past pages that cannot be opened, and honours the range', async () => {
    const old = row(2, { createdAt: '2020-01-01T00:00:00.000Z' });
    // The walk starts below 451. The pages below 451 and 251 come back empty, so it steps down by
    // 200 each time and finds rows 1 to 3 below 51. Row 2 is older than `since` and row 3 has no
    // readable date, which leaves one message.
    const store = memoryStore([row(1), old, row(3, { createdAt: 'never' }), row(450)]);
    const list: BackupSource['list'] = async (id, limit, below) =>
      below! > 200 ? [] : store.list(id, limit, below);
    const { tally } = await backUp({ ...store, list }, { since: '2021-01-01T00:00:00.000Z' });
    expect(tally.messages).toBe(1);
  });

  it('skips an attachment that no reader would accept, and keeps what follows', async () => {
    const source = memoryStore([withFile(1), withFile(2)]);
    // The 10 bytes left over can't hold the length prefix and the JSON that go before the content,
    // so the record would exceed the limit and is not written.
    await source.putMedia('c1', fileOf(1, new Uint8Array(MAX_BODY_BYTES - 10)));
    await source.putMedia('c1', fileOf(2));
    const { chunks, tally } = await backUp(source);
    expect(tally.attachments).toBe(1);
    expect(await restore(memoryStore(), chunks)).toMatchObject({ attachments: 1, complete: true });
  });

  it('replaces a locked row, and leaves deleted and different rows alone', async () => {
    const source = memoryStore([withFile(1), withFile(2), withFile(3)]);
    for (const seq of [1, 2, 3]) await source.putMedia('c1', fileOf(seq));
    // Row 2 was deleted here, and seq 3 holds a message with another id. Both count as existing,
    // and their attachments are not stored either.
    const kept = [{ ...withFile(2), deleted: true }, row(3, { id: 'other', enc: true })];
    const target = memoryStore([row(1, { enc: true, sealed: 'x' }), ...kept]);
    const result = await restore(target, (await backUp(source)).chunks);
    expect(result).toMatchObject({ restored: 1, existing: 2, attachments: 1 });
    expect(target.rowsOf('c1')).toEqual([withFile(1), ...kept]);
  });

  it('shows a message that is stored, but still counts as removed on this device', async () => {
    const target = memoryStore(rows(2));
    // Row m1 is in the store but also listed as gone. Restoring takes it off the list and counts
    // it as restored, while m2 merely exists.
    await target.setMeta('gone:c1', '["m1"]');
    const { chunks } = await backUp(memoryStore(rows(2)));
    expect(await restore(target, chunks)).toMatchObject({ restored: 1, existing: 1 });
    expect(await target.getMeta('gone:c1')).toBeNull();
  });

  const keeping = (retention: number) => ({ settings: { effective: { retention } } }) as object;
  // Each case restores rows 1 to 4. In the first, the clear point drops row 1 and the last seq of
  // 3 drops row 4. The same auto-delete period that keeps all four drops them when the server time
  // is unknown, because their age can't be judged.
  it.each([
    ['a clear point and the last message', { in: { clearedSeq: 1, lastSeq: 3 } }, { dropped: 2 }],
    ['auto-delete', { in: keeping(60) }, { dropped: 4 }],
    ['a long auto-delete period', { in: keeping(86_400) }, { restored: 4 }],
    ['an unknown server time', { in: keeping(86_400), serverNow: null }, { dropped: 4 }],
    ['what is not synced yet', { in: { syncedSeq: 1 } }, { restored: 1, waiting: 3 }],
    ['a chat that was left', { in: { id: 'c2' } }, { restored: 0, notMember: 4 }],
  ])('respects %s', async (_, options, expected) => {
    const { chunks } = await backUp(memoryStore(rows(4)));
    expect(await restore(memoryStore(), chunks, options)).toMatchObject(expected);
  });

  it('stops when cancelled, and keeps what it has stored', async () => {
    const source = memoryStore(rows(450));
    // The first progress report sets the flag on the very signal that was passed in, so the work
    // stops after one batch. Each call makes a new signal, or the restore would start out
    // cancelled.
    const cancelled = () => {
      const signal = { aborted: false };
      return { signal, onProgress: () => void Object.assign(signal, { aborted: true }) };
    };
    await expect(backUp(source, cancelled())).rejects.toThrow('backup: cancelled');
    const target = memoryStore();
    const { chunks } = await backUp(source);
    await expect(restore(target, chunks, cancelled())).rejects.toThrow('backup: cancelled');
    expect(target.rowsOf('c1')).toHaveLength(200);
  });
});

const threePages = memoryStore(rows(450));
type Chunks = [Uint8Array, Uint8Array, Uint8Array, Uint8Array, Uint8Array, Uint8Array];
/**
 * The 450 rows make three batches, newest first: `first` has 251 to 450, `second` 51 to 250 and
 * `third` 1 to 50.
 */
const [header, account, first, second, third, end] = (await backUp(threePages)).chunks as Chunks;
const rest = [first, second, third, end];
/**
 * It has the same place and code as `second` but comes from another file, so its index fits and
 * its header doesn't.
 */
const foreign = (await backUp(threePages)).chunks[3]!;

describe('damaged files', () => {
  // The header is 5 bytes of mark and version, then the salt up to byte 21. A cut at 20 ends
  // inside the salt, byte 4 is the version, and a change at 9 alters the salt and so the key. A
  // damaged account record can't be told from a wrong code, because both fail to decrypt.
  it.each([
    ['not_backup', [header.subarray(0, 20)], {}],
    ['not_backup', [flipped(header, 0), account, ...rest], {}],
    ['new_version', [flipped(header, 4), account, ...rest], {}],
    ['wrong_code', [flipped(header, 9), account, ...rest], {}],
    ['wrong_code', [header, flipped(account, 9), ...rest], {}],
    ['wrong_code', [header, account, ...rest], { code: newBackupCode() }],
    ['other_account', [header, account, ...rest], { userId: 'u9' }],
  ])('refuses with %s and stores nothing (%#)', async (code, chunks, options) => {
    const target = memoryStore();
    await expect(restore(target, chunks, options)).rejects.toMatchObject({ code });
    expect(target.rowsOf('c1')).toEqual([]);
  });

  // These chunks follow the header, the account and `first`, so its 200 rows are stored before the
  // damage is met. In the last two cases the three batches are intact, but the file still doesn't
  // count as complete.
  it.each([
    ['a changed byte', [flipped(second, 50), third, end], 200],
    ['a cut', [second.subarray(0, -1)], 200],
    ['swapped records', [third, second, end], 200],
    ['a repeated record', [first, second, third, end], 200],
    ['a record of another file', [foreign, third, end], 200],
    ['an absurd length', [u32be(2 ** 31), second], 200],
    ['a missing end', [second, third], 450],
    ['a byte after the end', [second, third, end, Uint8Array.of(0)], 450],
  ])('keeps what came before %s', async (_, tail, restored) => {
    const target = memoryStore();
    const result = await restore(target, [header, account, first, ...tail]);
    expect(result).toMatchObject({ restored, complete: false });
    // The newest rows come first in the file, so 200 restored rows are the last 200: 251 to 450.
    expect(target.rowsOf('c1')).toEqual(rows(450).slice(-restored));
  });

  it('skips unknown records, locked rows and attachments of no row', async () => {
    const chunks: Uint8Array[] = [];
    const write = await startWriting(CODE, (chunk) => void chunks.push(chunk));
    // Seq 1 does exist, but its row refers to 'f1', so an attachment called 'planted' must not be
    // stored.
    const about = toJson({ chatId: 'c1', mediaId: 'planted', seq: 1, mime: 'x/y' });
    await write(RECORD.account, toJson({ userId: 'u0' }));
    await write(5, Uint8Array.of(1));
    await write(RECORD.batch, toJson({ chatId: 'c1', msgs: [withFile(1), row(2, { enc: true })] }));
    await write(RECORD.attachment, u32be(about.length), about, Uint8Array.of(1));
    await write(RECORD.end, toJson({}));
    const result = await restore(memoryStore(), chunks);
    expect(result).toMatchObject({ restored: 1, dropped: 1, attachments: 0, complete: true });
  });

  // Each case spoils one field of a valid row: a fraction as seq, a month 13, a size given as
  // text, or an array where reactions need an object.
  it.each([
    { id: '' },
    { seq: 1.5 },
    { kind: 'op' },
    { body: 'x'.repeat(100_001) },
    { createdAt: '2024-13-01T00:00:00Z' },
    { createdAt: new Date(now + 300_001).toISOString() },
    { media: { id: 'f', name: 'n', mime: 'm', size: '3' } },
    { reactions: [] },
    { unopened: [1] },
  ])('drops an invalid row (%#)', (change) => {
    expect(fromFile({ ...row(1), ...change }, now)).toBeUndefined();
  });

  it('keeps only the known fields of a row', () => {
    const { conversationId: _, ...known } = withFile(1);
    const media = { ...known.media, url: 'x' };
    const given = { ...known, kind: 'audio', media, replyTo: null, edited: 1, control: true };
    // `toStrictEqual` also fails on a key that is present but undefined, so the unwanted fields
    // must be absent.
    expect(fromFile(given, now)).toStrictEqual({ ...known, kind: 'audio' });
  });
});
