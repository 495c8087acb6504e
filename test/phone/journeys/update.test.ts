/*
 * Follows one phone through the offer of a newer build: the announced file is published in a test
 * world, the phone downloads it, and its calls to the installer show whether the file was handed
 * over. Two tests publish before the phone starts, so the offer is there at once. The third
 * publishes only after a check has failed, and then looks for the offer in two places.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { INSTALLER, PACKAGE, packageOf, publishUpdate } from '../publishedUpdate';
import { createWorld } from '../world';

test('an update is offered before sign-in, and only the announced file is installed', async () => {
  const world = createWorld();
  const location = publishUpdate(world);
  const phone = await world.startPhone();
  await phone.see('Version 0.2.0 (build 2)');
  const kept = join(phone.storage, 'cache/updates/quelmor-2.apk');

  // Flips one bit, so the length stays the same and only the content differs from the
  // announcement. `with` makes a copy, which leaves PACKAGE whole for the second try.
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
  publishUpdate(world, packageOf('app.other'));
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
  // Nothing is published yet, so this check has to fail, and the same button must work again
  // afterwards.
  await ani.see(/^Could not check for updates/);

  publishUpdate(world);
  await ani.press('Check for updates');
  await ani.see('Quelmor update');
  ani.back();
  await ani.seeNo('Quelmor update');
  ani.back();
  await ani.see('Developer');
  await ani.see('Version 0.2.0 (build 2) is available.');
});
