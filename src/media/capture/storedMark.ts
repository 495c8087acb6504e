/**
 * Keeps the capture mark in the secure store while the camera is open, or a question about its
 * recording. Nothing here fails: without a mark only the recovery after a kill is lost.
 */
import type { ChatId } from '#/base/ids';
import { scoped } from '#/base/serverList';
import { auth } from '#/net/clients';
import { within } from '#/net/http/within';
import { cacheFiles } from '#/platform/cacheFiles';
import { secureStore } from '#/platform/secureStore';
import {
  CAPTURE_MARK_MAX_AGE_MS,
  type CaptureMark,
  encodeCaptureMark,
  filesAtMark,
  isSinceMark,
  PICKER_CACHE_DIR,
  type PickerFileInfo,
  parseCaptureMark,
} from './captureMark';

const KEY = scoped('qm.camera.pending');
const WRITE_LIMIT_MS = 1500;

let writing: Promise<unknown> = Promise.resolve();
let atStart: Promise<CaptureMark | undefined> | undefined;

/** The mark that the previous process left behind. */
export function markAtStart(): Promise<CaptureMark | undefined> {
  atStart ??= secureStore.get(KEY).then(parseCaptureMark, () => undefined);
  return atStart;
}

export async function pickerFiles(): Promise<(PickerFileInfo & { uri: string })[]> {
  // A folder that can't be listed counts as empty.
  const entries = await cacheFiles.list(`cache/${PICKER_CACHE_DIR}`).catch(() => []);
  return entries
    .filter(({ folder }) => !folder)
    .map(({ uri, name, size, modified }) => ({ uri, name, size, modifiedAt: modified || null }));
}

async function writeMark(mark: Omit<CaptureMark, 'userId'>): Promise<void> {
  const user = await auth.user();
  if (user) await secureStore.set(KEY, encodeCaptureMark({ ...mark, userId: user.id }));
}

async function writeCameraMark(chatId: ChatId, at: number): Promise<void> {
  const skip = filesAtMark(await pickerFiles(), at);
  await writeMark({ chatId, at, ...(skip.length > 0 && { skip }) });
}

export async function markCapture(chatId: ChatId | undefined): Promise<void> {
  if (!chatId) return;
  writing = Promise.allSettled([writeCameraMark(chatId, Date.now())]);
  await within(() => writing, WRITE_LIMIT_MS);
}

/** Lets the next start find a recording that the user hasn't decided about. */
export function markRecording(chatId: ChatId | undefined, uri: string): void {
  if (!chatId) return;
  const mark = { chatId, at: Date.now(), recording: cacheFiles.pathOf(uri)?.split('/').at(-1) };
  writing = Promise.allSettled([writing.then(() => writeMark(mark))]);
}

/** Deletes twice, so that a write that is still under way can't leave a mark behind. */
export async function clearCapture(): Promise<void> {
  const remove = () => secureStore.delete(KEY);
  writing = Promise.allSettled([remove(), writing.then(remove)]);
  await writing;
}

/** Tells whether a surviving capture may still need a picker file. */
export async function heldForRecovery(): Promise<
  (name: string, modifiedAt: number | null) => boolean
> {
  const mark = await markAtStart();
  if (mark?.recording) return (name) => name === mark.recording;
  if (!mark || Date.now() - mark.at > CAPTURE_MARK_MAX_AGE_MS) return () => false;
  return (_, modifiedAt) => isSinceMark(modifiedAt, mark.at);
}
