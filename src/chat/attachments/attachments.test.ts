/*
 * Tests the shape limits and the cache of picture ratios, then what chat protection withholds, and
 * last how a failed save is told. The protection tests run against an opened chat view, while the
 * ratio and save tests call their functions directly. Alerts are replaced by spies, so a test can
 * read their titles without a dialog.
 */
import { Keyboard } from 'react-native';
import { expect, test, vi } from 'vitest';
import { messageActions } from '#/chat/menus/messageActions';
import type { MessageRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { Alert } from '#/ui/overlays/dialogs';
import { chat, open } from '#test/openChatView';
import { bubbleImageRatio, createRatioCache } from './bubbleImage';
import { saveMedia } from './fileActions';

/**
 * Holds just the fields that these tests need, hence the cast.
 */
const attached = (kind: MessageRow['kind'], fileName: string) =>
  ({ id: 'm', from: 'p', kind, text: '', mediaId: 'media', fileName }) as MessageRow;

/**
 * Sets `effective` alone and leaves the chat's `own` setting off.
 */
function viewOf(isProtected: boolean) {
  const protect = { own: false, effective: isProtected };
  return open({ chat: { ...chat, protect } }).view;
}

test('a picture’s shape is limited, and the ratios stored last are kept', () => {
  const sizes = [
    [0, 100],
    [1000, 100],
    [100, 1000],
    [400, 300],
  ] as const;
  // A width of 0 has no ratio. 1000 by 100 would be 10 and is cut to 300 / 150 = 2, 100 by 1000
  // would be 0.1 and is raised to 300 / 360 = 5/6, and 400 by 300 lies between the limits.
  expect(sizes.map(([w, h]) => bubbleImageRatio(w, h))).toEqual([undefined, 2, 5 / 6, 4 / 3]);
  // With room for two, storing 'a' again moves it behind 'b', so adding 'c' drops 'b'. The reads
  // also show that empty and unknown keys are passed over until one has a ratio.
  const cache = createRatioCache(2);
  cache.set(1.5, 'a');
  cache.set(2, 'b');
  cache.set(1.2, 'a', undefined);
  cache.set(0.9, 'c');
  expect([cache.get('', 'a'), cache.get('b'), cache.get('b', 'c')]).toEqual([1.2, undefined, 0.9]);
});

test.each([
  ['image', 'a.jpg', ['Save', 'Share', 'Forward', 'Select']],
  ['file', 'a.txt', ['Open with another app', 'Save', 'Share', 'Forward', 'Select']],
  ['audio', 'voice-3.m4a', ['Forward', 'Select']],
] as const)('%s: only an unprotected chat offers ways to export it', (kind, name, labels) => {
  const menu = (isProtected: boolean) =>
    messageActions(viewOf(isProtected), attached(kind, name)).map(({ label }) => label);
  // What remains is the entries that protection takes away, in menu order. Entries present in both
  // menus drop out.
  const exports = menu(false).filter((label) => !menu(true).includes(label));
  expect(exports).toEqual(labels);
});

test('a protected chat plays videos but hands no file to another app', () => {
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  vi.spyOn(Keyboard, 'dismiss').mockReturnValue();
  const view = viewOf(true);
  // This file has no preview, so opening it would need another app, and the protection alert
  // appears instead. The video below goes to the viewer, because its kind is checked before the
  // protection.
  view.act.openFile(attached('file', 'plan.bin'));
  expect(alert).toHaveBeenCalledWith('Protect content', expect.any(String));
  view.act.openFile(attached('video', 'a.mp4'));
  expect(view.state.get().sheet).toEqual({ kind: 'viewer', messageId: 'm' });
});

test('a failed download is not reported as saved', async () => {
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  // A plain error is neither an abort nor a missing permission, so it ends in the general alert.
  vi.spyOn(chatApi, 'isKept').mockRejectedValue(new Error('offline'));
  expect(await saveMedia(attached('image', 'a.jpg'))).toBe(false);
  expect(alert).toHaveBeenLastCalledWith('Could not save', expect.any(String));
});
