/*
 * Packs small archives in memory and checks what `packageIdentity` makes of them: the right name
 * and build, undefined for unusable files, and no error for damaged ones. The tests go through
 * `identityOf`, which plays the file on the phone and counts the bytes handed out.
 */
import { expect, test } from 'vitest';
import { type Parts, packZip } from '#test/officeFiles';
import { binaryManifest } from '#test/packageFiles';
import { packageIdentity } from './packageIdentity';

const MANIFEST = 'AndroidManifest.xml';
/**
 * The build doesn't fit into 16 bits, so reading only two bytes of it would fail the test.
 */
const APP = { name: 'app.quelmor', build: 70_000 };
const manifest = binaryManifest(APP.name, APP.build);

async function identityOf(archive: Buffer) {
  let bytesRead = 0;
  const identity = await packageIdentity({
    size: archive.length,
    async read(from, length) {
      const bytes = archive.subarray(from, from + length);
      bytesRead += bytes.length;
      return new Uint8Array(bytes);
    },
  });
  return { identity, bytesRead };
}

test.each([
  [true, false],
  [false, true],
])('reads the manifest alone (stored: %s, UTF-8: %s)', async (isStored, isUtf8) => {
  // A directory record takes 46 bytes plus the name, so these entries make a directory of about
  // 296 KB, still below the limit checked at the end.
  const others = Array.from({ length: 5500 }, (_, at) => [`res/${at}`, '']);
  const parts: Parts = {
    'lib/big.so': new Uint8Array(5e6),
    ...Object.fromEntries(others),
    [MANIFEST]: binaryManifest(APP.name, APP.build, { isUtf8 }),
  };
  const stored = packZip(parts, { isStored });
  const { identity, bytesRead } = await identityOf(stored);
  expect(identity).toEqual(APP);
  expect(bytesRead).toBeLessThan(1e6);
});

test.each<[string, Buffer]>([
  ['no archive', Buffer.alloc(100)],
  ['no manifest', packZip({ a: '' })],
  ['a manifest as text', packZip({ [MANIFEST]: '<manifest package="app.quelmor"/>' })],
  ['a manifest that ends early', packZip({ [MANIFEST]: manifest.subarray(0, 300) })],
  ['a huge manifest', packZip({ [MANIFEST]: Buffer.concat([manifest, Buffer.alloc(2e6)]) })],
])('a file with %s has no identity', async (_, archive) => {
  expect((await identityOf(archive)).identity).toBeUndefined();
});

test('damaged manifests end without an error', async () => {
  // Only an exception or an endless loop fails this test. The identity isn't checked, since some
  // bytes don't affect it.
  for (let at = 0; at < manifest.length; at++) {
    const damaged = Buffer.from(manifest);
    damaged[at] = 0xff;
    await identityOf(packZip({ [MANIFEST]: damaged }, { isStored: true }));
  }
});
