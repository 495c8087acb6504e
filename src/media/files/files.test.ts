/*
 * Tests the file-name rules, the address checks and the life of temporary copies, from `localCopy`
 * through opening and saving to the sweep. Stubs on `chatApi` supply three bytes as the
 * attachment, and the copies go through `cacheFiles`, so many checks judge by what the cache then
 * holds. `sweepTemporaryFiles` acts once per process, so only one test here can use it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { chatApi } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { cacheFiles } from '#/platform/cacheFiles';
import { cachePath } from '#/platform/cachePath';
import { fileExport } from '#/platform/fileExport';
import { isForeignContent } from '#/platform/foreignContent';
import { secureStore } from '#/platform/secureStore';
import { openAttachment, PackageFileError, saveFileToFolder } from './attachments';
import { freeName, photoName, safe, withExtension } from './fileNames';
import { localCopy } from './localCopy';
import { sweepTemporaryFiles } from './sweep';
import { SHARED_FILE_MS } from './temporaryFiles';

const BYTES = Uint8Array.of(1, 2, 3);
const cached = async () => (await cacheFiles.list('cache')).map(({ name }) => name);

/**
 * Sends `localCopy` down its `mediaBytes` branch, because a kept file counts as local media, and
 * returns the spy for counting reads.
 */
function keepOnDevice() {
  vi.spyOn(chatApi, 'isKept').mockResolvedValue(true);
  return vi.spyOn(chatApi, 'mediaBytes').mockResolvedValue(BYTES);
}

// Leftover files would break the next test's exact cache listings, and a test that fails midway
// would hand on its fake clock.
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await cacheFiles.remove('cache');
});

// 'backup' has six letters, over the limit of five for an extension, so '.jpg' is added. In '.env'
// the dot stands at index 0 and starts no ending, so the number goes last.
test.each([
  [safe(''), 'berkas'],
  [safe('..'), 'berkas'],
  [safe('../a/b\\c.txt'), '.._a_b_c.txt'],
  [safe('写真'), '_'],
  [safe('x'.repeat(100)), 'x'.repeat(80)],
  [freeName('report.pdf', ['report.pdf', 'report (2).pdf']), 'report (3).pdf'],
  [freeName('.env', ['.env']), '.env (2)'],
  [withExtension('photo.backup', 'image'), 'photo.backup.jpg'],
  [withExtension('clip', 'video', 'video/QuickTime;x'), 'clip.mov'],
  [photoName('a.b.png', 'image/jpeg'), 'a.b.jpg'],
  [photoName('.jpg', 'image/webp'), 'foto.webp'],
])('the name %s', (name, expected) => expect(name).toBe(expected));

// A climb out of the cache gives null even when its dots and slash are escaped, and so does a
// folder whose name merely begins like the cache's.
test.each([
  ['file:///app/cache/qm-1/a%20b.jpg', 'cache/qm-1/a b.jpg'],
  ['file:/app/cache/x/../y', 'cache/y'],
  ['file:///app/cache/../files/qm.db', null],
  ['file:///app/cache/%2e%2e%2Ffiles/qm.db', null],
  ['file:///app/cache-other/a', null],
  ['file:///app/cache/', null],
  ['content://app/cache/a', null],
])('%s has the cache path %s', (uri, path) => {
  expect(cachePath(uri, 'file:///app/cache/')).toBe(path);
});

// 'app.quelmorning.files' begins with the app's id yet is foreign, so comparing bare beginnings
// would refuse too much.
test.each([
  ['content://media/external/1', true],
  ['content://app.quelmorning.files/1', true],
  ['content://app.quelmor.FileProvider/db', false],
  ['content://0@app.quelmor.FileProvider/db', false],
  ['content://app%2Equelmor.FileProvider/db', false],
  ['content://app.quelmor.FileProvider\\@other/db', false],
  ['file:///data/app.quelmor/db', false],
])('a share of %s is accepted: %s', (uri, isAccepted) => {
  expect(isForeignContent(uri, 'app.quelmor')).toBe(isAccepted);
});

test("a sender's id and name choose no place, and a cancelled copy leaves nothing", async () => {
  const read = keepOnDevice();
  const copy = await localCopy('../../x', '../../servers.json');
  expect(cacheFiles.pathOf(copy.uri)).toMatch(/^cache\/qm-[^/]+\/\.\._\.\._servers\.json$/);
  await cacheFiles.remove('cache');

  const copying = new AbortController();
  const { write } = cacheFiles;
  // Aborts just before the real write, so bytes still go to the cache; the check after that step
  // then throws, and `localCopy` discards the path.
  vi.spyOn(cacheFiles, 'write').mockImplementation((path, bytes) => {
    copying.abort();
    return write(path, bytes);
  });
  await expect(localCopy('m1', 'a', copying.signal)).rejects.toMatchObject({ name: 'AbortError' });
  expect(read).toHaveBeenCalledTimes(2);
  expect(await cached()).toEqual([]);
});

test('a copy of a file that is being downloaded needs no download of its own', async () => {
  vi.spyOn(chatApi, 'isLoading').mockReturnValue(true);
  vi.spyOn(chatApi, 'mediaBytes').mockResolvedValue(BYTES);
  expect(await localCopy('m1', 'a.pdf')).toMatchObject({ size: BYTES.length });
});

// The third name passes as it stands, but `safe` cuts it to 80 characters, 76 letters plus '.apk',
// which uncovers the ending.
test.each(['app.APK', 'app.apk. ', `${'a'.repeat(76)}.apk.backup`])(
  '%s is not opened',
  async (name) => {
    await expect(openAttachment('m1', name)).rejects.toBeInstanceOf(PackageFileError);
  },
);

test('an opened copy goes when the user is back, a shared one after five minutes', async () => {
  vi.useFakeTimers();
  keepOnDevice();
  const onFocus = vi.spyOn(appLife, 'onFocus');
  const open = vi.spyOn(fileExport, 'open').mockResolvedValue();
  await openAttachment('m1', 'a.pdf');
  const [setFocus] = onFocus.mock.lastCall!;
  // Losing the focus counts as leaving the app, and while it lasts the five-minute timer can't
  // remove the copy.
  setFocus(false);
  await vi.advanceTimersByTimeAsync(2 * SHARED_FILE_MS);
  expect(await cached()).toHaveLength(1);
  setFocus(true);
  expect(await cached()).toEqual([]);

  // When opening fails, the watch stops without deleting and the copy passes to `shareFile`, whose
  // own timer removes it.
  open.mockRejectedValue(new Error('no app'));
  const share = vi.spyOn(fileExport, 'share').mockResolvedValue();
  await openAttachment('m1', 'a.pdf');
  await vi.advanceTimersByTimeAsync(SHARED_FILE_MS - 1);
  expect([share.mock.calls.length, (await cached()).length]).toEqual([1, 1]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await cached()).toEqual([]);
});

test('saving finds a free name, leaves no copy after a failure, and can be cancelled', async () => {
  keepOnDevice();
  const save = vi.fn().mockRejectedValue(new Error('disk full'));
  const pick = vi
    .spyOn(fileExport, 'pickFolder')
    .mockResolvedValue({ names: async () => ['a.pdf'], save });
  await expect(saveFileToFolder('m1', 'a.pdf')).rejects.toThrow('disk full');
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ size: 3 }), 'a (2).pdf');
  expect(await cached()).toEqual([]);
  // The code alone marks a cancellation, and false comes back before a copy is made.
  pick.mockRejectedValue({ code: 'ERR_PICKER_CANCELLED' });
  expect(await saveFileToFolder('m1', 'a.pdf')).toBe(false);
});

test('the sweep removes earlier temporary files with their addresses, and nothing else', async () => {
  const write = (path: string) => cacheFiles.write(`cache/${path}`, BYTES);
  const temporary = [
    'qm-a/deep/b',
    'qm-voice-1.m4a',
    'ImagePicker/c',
    'expo-sharing/d/e',
    'clipboard-1',
    'Audio/recording-1',
  ];
  const swept = await Promise.all(temporary.map(write));
  await write('media-cache/m1');
  // The sweep waits for the secure store, and meanwhile the app makes new files.
  vi.spyOn(secureStore, 'get').mockImplementation(async () => {
    // Both come after the listing; the second also keeps the ImagePicker folder, which is no
    // longer empty when its turn comes.
    await Promise.all(['qm-made-later/a', 'ImagePicker/picked-later'].map(write));
    return null;
  });
  await sweepTemporaryFiles();
  expect(await cached()).toEqual(['media-cache', 'qm-made-later', 'ImagePicker']);
  for (const { uri } of swept) await expect(fetch(uri)).rejects.toThrow();
});
