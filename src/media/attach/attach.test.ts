/*
 * Runs the attach flows with pickers, gallery and alerts mocked, and checks what reaches the chat,
 * what the user is told and which files stay in the cache. The target from setUp collects the sent
 * files, and picked writes through cacheFiles, because deletion is judged by listing the cache.
 * Long waits pass on fake timers. Cache, spies and device.apiLevel outlive a test, so afterEach
 * resets them.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { OutgoingFile } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { latin1 } from '#/media/metadata/containers';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { cacheFiles } from '#/platform/cacheFiles';
import { device } from '#/platform/device';
import { fileExport } from '#/platform/fileExport';
import { deviceLocation } from '#/platform/location';
import { pickers } from '#/platform/pickers';
import type { PickedAsset } from '#/platform/pickers.types';
import { Alert } from '#/ui/overlays/dialogs';
import { setPhotoPref } from '#/ui/prefs/photoPref';
import { attach } from './attach';
import { sendReviewed } from './sendMedia';
import { contactMessage } from './shareContact';
import { locate } from './shareLocation';

const cached = async () => (await cacheFiles.list('cache')).map(({ name }) => name);

function setUp() {
  const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  const sent: OutgoingFile[] = [];
  const target = { send: vi.fn(), sendFile: (file: OutgoingFile) => sent.push(file) > 0 };
  return { sent, target, alerts: () => alert.mock.calls.map(([, message]) => message) };
}

async function picked(name: string, content: string, more?: Partial<PickedAsset>) {
  const { uri } = await cacheFiles.write(`cache/${name}`, latin1(content));
  return { asset: { uri, type: 'image', width: 0, height: 0, ...more } as const, caption: '' };
}

afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // A plain assignment, which restoreAllMocks does not undo.
  device.apiLevel = null;
  await cacheFiles.remove('cache');
});

test('an album goes on after refused items, and each file is deleted after its release', async () => {
  const { sent, target, alerts } = setUp();
  // The second item is one byte over the limit and causes the only alert; the clip has exactly
  // MAX_UPLOAD and is sent.
  const items = [
    await picked('unknown', 'BM'),
    await picked('huge', 'x', { type: 'video', fileSize: MAX_UPLOAD + 1 }),
    await picked('motion', '\xff\xd8\xff\xd9\0\0\0\x18ftypmp42', { fileName: '../a/b.jpg' }),
    await picked('clip', 'x', { type: 'video', mimeType: 'video/quicktime', fileSize: MAX_UPLOAD }),
  ];
  await sendReviewed(items, target);
  expect(alerts()).toEqual([t('shared.file.tooBig', { mb: 25 })]);
  const [unknown, motion] = sent;
  expect(sent).toMatchObject([
    { name: `${t('mob.attach.photoName')}.jpg`, batch: expect.any(String) },
    { name: '../a/b.jpg', batch: unknown?.batch },
    { name: `${t('mob.attach.videoName')}.mov`, batch: unknown?.batch },
  ]);
  await expect(unknown?.prepare?.()).rejects.toThrow('location cannot be removed');
  // What was chosen at Send holds, whatever the user chooses afterwards.
  setPhotoPref({ location: true });
  // Runs even if an expectation below fails, so the preference can't leak into later tests.
  onTestFinished(() => setPhotoPref({ location: false }));
  const prepared = await motion?.prepare?.();
  // Of the 16 bytes written, the four that form the JPEG's start and end markers remain; the 12
  // after them are cut off.
  expect(prepared).toMatchObject({ name: '../a/b.jpg', type: 'image/jpeg', size: 4 });

  vi.useFakeTimers();
  for (const file of sent) file.release?.();
  // One millisecond short of ten minutes after the release, huge, motion and clip are already
  // gone, while unknown and one qm-send- file remain.
  await vi.advanceTimersByTimeAsync(599_999);
  expect(await cached()).toEqual(['unknown', expect.stringMatching(/^qm-send-/)]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await cached()).toEqual([]);
});

test('a photo that is cancelled while it is prepared leaves no copy', async () => {
  vi.useFakeTimers();
  const { sent, target } = setUp();
  const photo = await picked('motion', '\xff\xd8\xff\xd9\0\0\0\x18ftypmp42');
  await sendReviewed([photo], target);
  const preparing = sent[0]?.prepare?.();
  // The release falls between the start of prepare and its result, so a copy finished after it
  // must be deleted too.
  sent[0]?.release?.();
  await preparing;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(await cached()).toEqual([]);
});

// Refused storage decides nothing on level 29: both rows refuse it, and the alert follows the
// error from capture. Rows two and three show that a refusal is recognised by its code or by its
// message.
test.each([
  [28, false, undefined, 'mob.attach.permCameraStorage'],
  [28, true, { code: 'ERR_USER_REJECTED_PERMISSIONS' }, 'mob.attach.permCameraStorage'],
  [29, false, new Error('User rejected permissions'), 'mob.attach.permCamera'],
  [29, false, new Error('no camera'), 'mob.attach.sendFailedBody'],
] as const)(
  'the camera on API level %i, storage %s, failing with %s',
  async (level, storage, error, key) => {
    const { target, alerts } = setUp();
    device.apiLevel = level;
    vi.spyOn(fileExport, 'askGallery').mockResolvedValue(storage);
    vi.spyOn(pickers, 'capture').mockRejectedValue(error);
    await attach('camera', target);
    expect(alerts()).toEqual([t(key)]);
  },
);

test('a recording that is too large to send is deleted only once it is saved or given up', async () => {
  const { sent, target } = setUp();
  // 11 MiB is over this chat's 10 MiB but under the general 25, so only maxBytes makes it too
  // large.
  const { asset } = await picked('video.mp4', 'x', { type: 'video', fileSize: 11 * 2 ** 20 });
  vi.spyOn(pickers, 'capture').mockResolvedValue([asset]);
  // The first save fails, so the user is asked again, and the second save must still find the
  // file.
  const addToGallery = vi.spyOn(fileExport, 'addToGallery').mockRejectedValueOnce('disk full');
  addToGallery.mockImplementation(async ({ uri }) => expect(cacheFiles.info(uri)).not.toBeNull());
  // Presses Save where an alert offers it. The alert about the failed save has no buttons and is
  // passed over.
  vi.mocked(Alert.alert).mockImplementation((_title, _message, buttons) => {
    buttons?.find(({ text }) => text === t('mob.viewer.save'))?.onPress?.();
  });
  await attach('video', { ...target, maxBytes: () => 10 * 2 ** 20 });
  expect(addToGallery).toHaveBeenCalledTimes(2);
  expect([sent, await cached()]).toEqual([[], []]);
});

test('a position comes from the last fix, and a fresh one has 25 seconds', async () => {
  vi.useFakeTimers();
  const pos = { latitude: 1, longitude: 2 };
  const source = {
    ...deviceLocation,
    // A check that rejects doesn't count as switched off: the second call below still gets the
    // last position.
    servicesEnabled: () => Promise.reject(new Error('unknown')),
    lastKnown: async () => null,
    current: () => new Promise<never>(() => {}),
  };
  const off = await locate({ ...source, servicesEnabled: async () => false });
  expect(off).toEqual({ ok: false, reason: 'services_off' });
  expect(await locate({ ...source, lastKnown: async () => pos })).toEqual({ ok: true, pos });
  // Not awaited yet, because current never settles and only the advanced timers can end the wait.
  const waiting = locate(source);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(await waiting).toEqual({ ok: false, reason: 'unavailable' });
});

test('a contact goes with its first usable number, or else with an address', () => {
  const emails = ['cici@example.org'];
  const withNumber = contactMessage({ name: 'Cici', phones: ['112', '+6281234567890'], emails });
  expect(withNumber?.detail).toBe('+6281234567890');
  // With 112 skipped and no name given, the address also serves as the name.
  expect(contactMessage({ name: '', phones: ['112'], emails })?.name).toBe(emails[0]);
  expect(contactMessage({ name: 'Cici', phones: ['112'], emails: [] })).toBeUndefined();
});
