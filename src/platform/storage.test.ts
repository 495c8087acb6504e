/*
 * Checks secrets and files as the browser keeps them, with most of the secret checks made after a
 * simulated page reload. The first two tests write through the modules imported at the top and
 * then call `restart`, which loads new module instances without the old ones' memory, so the
 * answers must come from what was stored. `readEntries` and `change` work beneath the public
 * interface, to look at raw entries or to damage them. The file test stays in one instance and
 * follows a folder tree from writing to removal.
 */
import { expect, test, vi } from 'vitest';
import { readEntries } from './browserStorage.web';
import { files } from './files';
import { secureStore } from './secureStore';

/** Loads the platform afresh, as a page reload would. */
async function restart() {
  // Without this the imports below would return the modules already loaded, with whatever they
  // hold in memory.
  vi.resetModules();
  // The import comes after the reset, so the preload works on the same new instances that are
  // returned below.
  const { preloadPlatform } = await import('./preload');
  await preloadPlatform();
  return { ...(await import('./files')), ...(await import('./secureStore')) };
}

test('secrets: absent, empty and unreadable are three answers', async () => {
  await secureStore.set('empty', '');
  await secureStore.set('token', 'plain-words');
  await secureStore.set('chat-key', 'ff', { onlyWhileUnlocked: true });
  await secureStore.set('gone', 'x');
  await secureStore.delete('gone');

  const next = await restart();
  expect(await next.secureStore.get('empty')).toBe('');
  expect(next.secureStore.getSync('empty')).toBe('');
  expect(next.secureStore.getSync('token')).toBe('plain-words');
  expect(next.secureStore.getSync('gone')).toBeNull();
  expect(await next.secureStore.get('chat-key')).toBe('ff');

  const stored = (await readEntries('secrets')).get('token') as { sealed: ArrayBuffer };
  // Latin-1 turns each byte into one character, so readable text inside the sealed bytes would be
  // found here.
  expect(Buffer.from(stored.sealed).toString('latin1')).not.toContain('plain-words');
  // The view shares its memory with `stored`, so flipping one bit here changes the entry written
  // back below. The read must then reject, because null would mean that the secret never existed.
  new Uint8Array(stored.sealed)[0]! ^= 1;
  const { change } = await import('./browserStorage.web');
  await change([{ store: 'secrets', key: 'token', value: stored }]);
  await expect(next.secureStore.get('token')).rejects.toThrow();
});

test('a missing encryption key is not replaced while secrets exist', async () => {
  await secureStore.set('kept', 'x');
  const { change } = await import('./browserStorage.web');
  await change([{ store: 'keys', key: 'secrets', value: undefined }]);
  // A new key could not open the secrets already sealed, so the start has to fail instead of
  // making one.
  await expect(restart()).rejects.toThrow('key of the secrets is missing');
});

test('files: synchronous text reads, folders, and moving over an existing file', async () => {
  await files.writeText('documents', 'list.json.tmp', '["ä"]');
  await files.writeText('documents', 'list.json', 'old');
  await files.move('documents', 'list.json.tmp', 'list.json');
  await files.write('cache/media/a/1', new Uint8Array([1, 2, 3]));
  await files.makeFolder('cache/media/empty');

  expect(files.readTextSync('documents', 'list.json')).toBe('["ä"]');
  expect(files.readTextSync('documents', 'list.json.tmp')).toBeNull();
  expect(await files.read('documents/list.json')).toEqual(new TextEncoder().encode('["ä"]'));
  expect(await files.read('cache/media/a/1')).toEqual(new Uint8Array([1, 2, 3]));
  expect(files.exists('cache/media')).toBe(true);
  const listed = (await files.list('cache/media')).map(({ name, folder }) => [name, folder]);
  expect(listed.sort()).toEqual([
    ['a', true],
    ['empty', true],
  ]);
  expect((await files.list('cache/media/a')).map(({ name, size }) => [name, size])).toEqual([
    ['1', 3],
  ]);
  await files.remove('cache/media');
  // Removing a path that was never written must succeed quietly, whereas moving a missing file
  // must reject.
  await files.remove('cache/never');
  expect(files.exists('cache/media/a/1')).toBe(false);
  expect(await files.read('cache/media/a/1')).toBeNull();
  expect(await files.list('cache/media')).toEqual([]);
  await expect(files.move('documents', 'nothing', 'x')).rejects.toThrow();
});
