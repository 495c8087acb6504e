import { createHash, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import app from '../../../app.json';
import { packZip } from '../../officeFiles';
import { binaryManifest } from '../../packageFiles';
import { createWorld, type World } from '../world';

/** Longer than one piece of the hash. */
const packageOf = (name: string) =>
  new Uint8Array(
    packZip({
      'classes.dex': randomBytes(1_500_000),
      'AndroidManifest.xml': binaryManifest(name, 2),
    }),
  );
const PACKAGE = packageOf(app.expo.android.package);
const INSTALLER = 'ExpoIntentLauncher.startActivity';

/** Adds the download location to the local server. `served` is what a download brings. */
function publish({ service }: World, announced = PACKAGE) {
  const location = { served: announced };
  const sha256 = createHash('sha256').update(announced).digest('hex');
  const { handle } = service;
  service.handle = async (request) => {
    const { pathname } = new URL(request.url);
    if (pathname === '/downloads/quelmor-android-2.apk') return new Response(location.served);
    if (pathname !== '/downloads/android.json') return handle(request);
    return Response.json({ version: '0.2.0', build: 2, sha256, size: announced.length });
  };
  return location;
}

test('an update is offered before sign-in, and only the announced file is installed', async () => {
  const world = createWorld();
  const location = publish(world);
  const phone = await world.startPhone();
  await phone.see('Version 0.2.0 (build 2)');
  const kept = join(phone.storage, 'cache/updates/quelmor-2.apk');

  location.served = PACKAGE.with(1_400_000, PACKAGE[1_400_000]! ^ 1);
  await phone.press('Download and install');
  await phone.see(/^The downloaded file does not match/);
  expect(existsSync(kept)).toBe(false);
  expect(phone.calls(INSTALLER)).toEqual([]);

  location.served = PACKAGE;
  await phone.press('Try again');
  const [, intent] = await phone.waitFor(() => phone.calls(INSTALLER)[0]);
  expect(intent).toMatchObject({
    data: expect.stringMatching(/^content:.*quelmor-2\.apk$/),
    type: 'application/vnd.android.package-archive',
  });
});

test('another app is not installed as an update, although its digest is right', async () => {
  const world = createWorld();
  publish(world, packageOf('app.other'));
  const phone = await world.startPhone();
  await phone.press('Download and install');
  await phone.see(/^The downloaded file does not match/);
  expect(phone.calls(INSTALLER)).toEqual([]);
});

test('a check from the about page opens the sheet, and the menu remembers the offer', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await ani.press('Settings');
  await ani.press('About & updates');
  await ani.see('Build 1');
  await ani.press('Check for updates');
  await ani.see(/^Could not check for updates/);

  publish(world);
  await ani.press('Check for updates');
  await ani.see('Quelmor update');
  ani.back();
  await ani.seeNo('Quelmor update');
  ani.back();
  await ani.see('Developer');
  await ani.see('Version 0.2.0 (build 2) is available.');
});
