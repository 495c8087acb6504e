/*
 * Checks that the erase choice survives a restart, that a read and a save can't undo each other,
 * and that the choice governs the overwriting of files. The choice lives in module variables as
 * well as in the secure store, so `start` stands for a launch of the app: fresh modules over the
 * same stored entry. The last test fixes the names under which chat keys are stored.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { FileHandle } from '#/platform/files.types';

/**
 * Modules are reset first, so the imports below get new state. What was stored before is kept,
 * which lets a second call read what the first one saved.
 */
async function start() {
  vi.resetModules();
  const { preloadPlatform } = await import('#/platform/preload');
  await preloadPlatform();
  return {
    ...(await import('#/platform/secureStore')),
    ...(await import('#/platform/files')),
    ...(await import('./eraseOptions')),
    ...(await import('./overwriteFile')),
    ...(await import('./chatKeyring')),
  };
}

beforeEach(async () => {
  await (await start()).secureStore.delete('qm-erase');
});

test.each([
  [{ keys: false, overwrite: false }, ''],
  [{ keys: true, overwrite: false }, 'keys'],
  [{ keys: true, overwrite: true }, 'keys,overwrite'],
])('%o is kept as %j', async (options, text) => {
  const app = await start();
  expect(await app.loadEraseOptions()).toEqual({ keys: false, overwrite: false });
  await app.setEraseOptions(options);
  expect(await app.secureStore.get('qm-erase')).toBe(text);
  expect(await (await start()).loadEraseOptions()).toEqual(options);
});

test('a choice made during the first read is kept, and a failed save changes nothing', async () => {
  const app = await start();
  await app.secureStore.set('qm-erase', 'overwrite,keys');
  // A rejected read must not stay cached: the load after it reads again, and the choice queued
  // behind that read wins over the stored 'overwrite,keys'.
  vi.spyOn(app.secureStore, 'get').mockRejectedValueOnce(new Error('locked'));
  await expect(app.loadEraseOptions()).rejects.toThrow('locked');
  const reading = app.loadEraseOptions();
  await app.setEraseOptions({ keys: true, overwrite: false });
  await reading;
  expect(app.eraseOptions()).toEqual({ keys: true, overwrite: false });
  vi.spyOn(app.secureStore, 'set').mockRejectedValueOnce(new Error('full'));
  await expect(app.setEraseOptions({ keys: false, overwrite: false })).rejects.toThrow('full');
  expect(app.eraseOptions()).toEqual({ keys: true, overwrite: false });
});

test('a new choice is not overwritten by an older one that is being read', async () => {
  const app = await start();
  await app.secureStore.set('qm-erase', 'overwrite');
  const { get } = app.secureStore;
  // Holds the text back for 50 ms. Were the load not queued behind the save, it could bring back
  // the old 'overwrite' after the new choice was set.
  vi.spyOn(app.secureStore, 'get').mockImplementationOnce(async (name) => {
    const text = await get(name);
    await new Promise((resolve) => setTimeout(resolve, 50));
    return text;
  });
  const choosing = app.setEraseOptions({ keys: true, overwrite: false });
  await Promise.all([choosing, app.loadEraseOptions()]);
  expect(app.eraseOptions()).toEqual({ keys: true, overwrite: false });
});

test('a file is overwritten in place, in blocks, only when that was chosen', async () => {
  const app = await start();
  await app.files.write('cache/temp', new Uint8Array(150_000));
  // Offset and length of each write, in pairs. The fake handle doesn't advance its offset, so each
  // pair starts with 0 if the initial 7 was reset.
  const blocks: number[] = [];
  const handle: FileHandle = {
    offset: 7,
    size: 150_000,
    writeBytes: (bytes) => void blocks.push(handle.offset, bytes.length),
    readBytes: () => new Uint8Array(),
    close: vi.fn(),
  };
  Object.assign(app.files, { open: () => handle });
  app.overwriteFile('cache/temp');
  expect(blocks).toEqual([]);
  await app.setEraseOptions({ keys: false, overwrite: true });
  app.overwriteFile('cache/none');
  app.overwriteFile('cache/temp');
  // 150,000 bytes are two blocks of 65,536 and a rest of 18,928.
  expect(blocks).toEqual([0, 65_536, 0, 65_536, 0, 18_928]);
  expect(handle.close).toHaveBeenCalledTimes(1);
});

test('the key of a chat is stored under the ids of account, chat and server', async () => {
  const app = await start();
  await app.chatKeyring('u:1').set('c/2', 'aa');
  await app.chatKeyring('u:1', 'abcd1234').set('c/2', 'bb');
  expect(await app.secureStore.get('qm-ck-u_1-c_2')).toBe('aa');
  expect(await app.secureStore.get('qm-ck-u_1-c_2.s-abcd1234')).toBe('bb');
});
