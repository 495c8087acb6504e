/** Tests the harness itself: a mistake that it stops noticing would pass every journey. */
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { buildBundle } from '../harness/bundle';
import { watchFaults } from '../harness/faults';
import { createPhone } from '../harness/phone';

// The bundle is built once for all tests here. The name 'planted' must match the one that
// `startPlantedApp` passes to `createPhone`.
beforeAll(() => buildBundle('test/phone/planted/entry.tsx', 'planted'));

/**
 * Must be called inside a test, because it registers a clean-up. That happens before the phone is
 * created, so the watch also ends when the creation fails. The function passed to `createPhone`
 * answers with a network error, as these cases need no server.
 */
async function startPlantedApp() {
  const faults = watchFaults();
  onTestFinished(faults.stop);
  const phone = await createPhone('planted', async () => Response.error(), faults);
  phone.start();
  return phone;
}

// The awaited text doesn't exist, so the rejection must carry the message of the planted fault;
// any other message fails the test. The "0" in 'text outside Text' comes from `[].length && …`,
// which gives the number 0 rather than false, and React renders numbers.
test.each([
  ['warning', /planted warning/],
  ['error in render', /planted in render/],
  ['error in a timer', /SyntaxError/],
  ['text outside Text', /Text outside <Text>: "0"/],
  ['unknown style', /Unsupported style whiteSpace/],
  ['CSS length', /Unsupported style maxWidth: "56rem"/],
  ['CSS keyword', /Unsupported style position: "fixed"/],
  ['row without wrapping', /can't wrap squeezes "Name"/],
  ['missing global', /document is not defined\n.*test\/phone\/planted\/entry\.tsx:\d+/],
  ['missing function', /toSorted is not a function/],
  ['missing function in a promise', /Segmenter is not a constructor/],
  ['Blob from bytes', /Creating blobs from/],
  ['Buffer for an Expo module', /An Expo module can't take a Buffer/],
  ['missing native module', /Cannot find native module 'Unlinked'/],
  ['restless layout', /never comes to rest: .* Restless/],
])('a journey fails on: %s', async (name, message) => {
  const phone = await startPlantedApp();
  await phone.press(name);
  await expect(phone.see('something that never appears')).rejects.toThrow(message);
});

// Unlike above, the awaited name is the label of the pressed button and does exist. The rejection
// must therefore come from the faulty layout and not from a missing element.
test.each([
  ['text without width', /text without width: "Squeezed"/i],
  [
    'control outside the window',
    /Outside the window, sideways: "Lost" from 400, 0 to 440, 40 \(Control/,
  ],
  ['control under the status bar', /Under one of the system's bars: "Lost"/],
  ['control under the keyboard', /Under the keyboard: "Lost"/],
  ['list without height', /list without room: "Row"/i],
])('a journey fails on a: %s', async (name, message) => {
  const phone = await startPlantedApp();
  // The case itself only shows the control, so the keyboard has to be up before the press.
  if (name.endsWith('keyboard')) phone.showKeyboard();
  await phone.press(name);
  await expect(phone.see(name)).rejects.toThrow(message);
});

// The control is 40 wide and sits at `right: 0`. In a window of 360 it lies from 320 to 360. A
// layout kept from the width of 1100 would put it at 1060 to 1100, outside the window, and the
// last line would fail.
test('a phone keeps no layout of a window that another phone has widened for a while', async () => {
  const [one, other] = [await startPlantedApp(), await startPlantedApp()];
  one.setWindow({ width: 1100 });
  await other.press('control at the right edge');
  one.setWindow({ width: 360 });
  await other.see('Lost');
});

test('a lazy import loads from the same bundle', async () => {
  const phone = await startPlantedApp();
  await phone.press('lazy import');
  await phone.see('Loaded on first use');
});

// The emitted object reaches `onReady` as `nativeEvent`, and the app shows it as JSON, which is
// the text awaited at the end.
test("a package's view renders without a stand-in and can send events", async () => {
  const phone = await startPlantedApp();
  await phone.press('package view');
  (await phone.seeView('PackageView')).emit('onReady', { pages: 3 });
  await phone.see('{"pages":3}');
});

// The order matters: the first look rejects with the error although `RowBoundary` has caught it.
// The later looks pass, which shows that the fault is reported once and that the screen is still
// usable.
test('a row that fails to render leaves the others on the screen', async () => {
  const phone = await startPlantedApp();
  await phone.press('error in a row');
  await expect(phone.see('Sound row')).rejects.toThrow(/planted in render/);
  await phone.see('Unreadable row');
  await phone.see('Sound row');
});
