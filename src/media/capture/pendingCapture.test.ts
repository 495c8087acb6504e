/*
 * Plays through app restarts to check which camera capture is offered again and which files are
 * left. Each restart loads the modules afresh, stores a mark if one is given and returns a phone
 * whose clock, files and picker result the test controls. Its take runs the start-up sweep first
 * and then the recovery, and reports the offer together with the remaining files. The static
 * imports stand for the process before the kill, and the secure store carries its mark over to the
 * next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { savedInstead } from '#/media/attach/largeRecording';
import { auth } from '#/net/clients';
import { cacheFiles } from '#/platform/cacheFiles';
import type { PendingPick, PickedAsset } from '#/platform/pickers.types';
import { secureStore } from '#/platform/secureStore';
import { Alert } from '#/ui/overlays/dialogs';
import { CAPTURE_MARK_MAX_AGE_MS, parseCaptureMark } from './captureMark';

const AT = 1_000_000;
const MARK = { chatId: 'chat', userId: 'ani', at: AT };
const MARK_KEY = 'qm.camera.pending';
const JPEG = Uint8Array.of(0xff, 0xd8, 0xff, 0xd9);
/**
 * Takes a single digit only: the first group needs exactly eight characters to count as a
 * capture's name.
 */
const captureName = (n: number) => `0000000${n}-0000-4000-8000-000000000000.jpeg`;

afterEach(() => vi.useRealTimers());

/** A new process that finds this mark. Node can't decode pictures, so none is re-encoded. */
async function restart(mark?: object) {
  // Forgets the once-per-process flag and the cached mark. The imports below must follow it, or
  // they would give the old modules.
  vi.resetModules();
  await (await import('#/platform/preload')).preloadPlatform();
  const { secureStore } = await import('#/platform/secureStore');
  const { cacheFiles } = await import('#/platform/cacheFiles');
  const { pickers } = await import('#/platform/pickers');
  const { sweepTemporaryFiles } = await import('#/media/files/sweep');
  const { takePendingCapture } = await import('./pendingCapture');
  if (mark) await secureStore.set(MARK_KEY, JSON.stringify(mark));
  // Only the date is faked, so real timers go on running for the code that waits.
  vi.useFakeTimers({ toFake: ['Date'] });
  return {
    async addCapture(n: number, at: number, bytes = JPEG): Promise<PickedAsset> {
      // The clock is set before the write because the file's time is meant to be this moment.
      vi.setSystemTime(at);
      const { uri } = await cacheFiles.write(`cache/ImagePicker/${captureName(n)}`, bytes);
      return { uri, type: 'image', width: 0, height: 0 };
    },
    async take(now: number, result: PendingPick = { kind: 'none' }) {
      vi.setSystemTime(now);
      pickers.pendingResult = async () => result;
      await sweepTemporaryFiles();
      const capture = await takePendingCapture('ani');
      // A restart without its own mark is the recording's case, where the mark has to stay.
      if (mark) expect(await secureStore.get(MARK_KEY)).toBeNull();
      expect(await takePendingCapture('ani')).toBeUndefined();
      const left = (await cacheFiles.list('cache/ImagePicker')).map(({ name }) => name);
      // Without an offer both fields are undefined, which toEqual treats as absent.
      return { chatId: capture?.chatId, uri: capture?.asset.uri, left };
    },
  };
}

test('the newest capture since the mark survives the sweep and is offered', async () => {
  // File 1 is 1001 ms older than the mark, just outside the slack of 1000, and goes in the sweep.
  // File 2 is older than 3, and 4 is empty, so both are removed. File 5 was there at the mark, so
  // it is neither offered nor removed. The time of the take is the last millisecond at which the
  // mark still counts.
  const phone = await restart({ ...MARK, skip: [captureName(5)] });
  await phone.addCapture(1, AT - 1001);
  await phone.addCapture(2, AT + 10);
  const { uri } = await phone.addCapture(3, AT + 20);
  await phone.addCapture(4, AT + 30, new Uint8Array(0));
  await phone.addCapture(5, AT + 40);
  expect(await phone.take(AT + CAPTURE_MARK_MAX_AGE_MS)).toEqual({
    chatId: 'chat',
    uri,
    left: [captureName(3), captureName(5)],
  });
});

test.each([
  ["another user's mark", { userId: 'budi' }, AT + 50, JPEG],
  ['a mark that is too old', {}, AT + CAPTURE_MARK_MAX_AGE_MS + 1, JPEG],
  ['a clock that went backwards', {}, AT - 1, JPEG],
  ['a file that is no JPEG', {}, AT + 50, Uint8Array.of(1, 2, 3)],
])('%s offers nothing and leaves nothing', async (_, change, now, bytes) => {
  const phone = await restart({ ...MARK, ...change });
  await phone.addCapture(1, AT + 10, bytes);
  expect(await phone.take(now)).toEqual({ left: [] });
});

test.each(['ani', 'budi'])("the picker's pending result with a mark of %s", async (userId) => {
  const phone = await restart({ ...MARK, userId });
  const first = {
    uri: `file:///elsewhere/${captureName(9)}`,
    type: 'video',
    width: 0,
    height: 0,
  } as const;
  const assets = [first, await phone.addCapture(1, AT + 10)];
  // The picker's own result wins, so this leftover file is deleted although it is the newest.
  await phone.addCapture(2, AT + 20);
  const offered = userId === 'ani' ? { chatId: 'chat', uri: first.uri } : {};
  expect(await phone.take(AT + 50, { kind: 'assets', assets })).toEqual({ ...offered, left: [] });
});

test('a recording survives kills until the user has decided whether to save it', async () => {
  vi.spyOn(auth, 'user').mockResolvedValue({ id: 'ani', name: 'Ani' });
  // No button is ever pressed, so the question stays open.
  vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  const { uri } = await cacheFiles.write(`cache/ImagePicker/${captureName(1)}`, JPEG);
  const recording = { uri, type: 'video', width: 0, height: 0, fileSize: 2 } as const;
  // A limit of 1 byte against a size of 2 makes the recording too large to send.
  const target = { chatId: 'chat', maxBytes: () => 1, send: vi.fn(), sendFile: vi.fn() };
  void savedInstead(recording, target);
  await vi.waitFor(async () => expect(await secureStore.get(MARK_KEY)).toBeTruthy());
  for (const _kill of [1, 2]) {
    // No mark is passed, so the one found must come from the store, in the second round as well.
    const phone = await restart();
    const { uri } = await phone.addCapture(1, AT);
    // Twice the maximum age shows that age doesn't count for a marked recording.
    const now = Date.now() + 2 * CAPTURE_MARK_MAX_AGE_MS;
    expect(await phone.take(now)).toEqual({ chatId: 'chat', uri, left: [captureName(1)] });
  }
});

test('a damaged mark is none, and foreign names are dropped from it', () => {
  const parse = (change: object) => parseCaptureMark(JSON.stringify({ ...MARK, ...change }));
  for (const text of [null, '', '{', 'null', '7']) expect(parseCaptureMark(text)).toBeUndefined();
  // 129 characters is one more than a chat id may have.
  for (const change of [{ chatId: 'c'.repeat(129) }, { userId: '' }, { at: '1' }]) {
    expect(parse(change)).toBeUndefined();
  }
  // A skip list with no valid name left is omitted altogether, and unknown fields aren't copied.
  expect(parse({ skip: ['photo.jpg'], extra: 1 })).toEqual(MARK);
});
