/**
 * Android may kill the app while the camera is open. The capture mark says which chat the picture
 * was for, and these rules decide at the next start whether it is offered again or thrown away.
 */
import type { ChatId, UserId } from '#/base/ids';
import { parseRecord } from '#/base/json';

export interface CaptureMark {
  chatId: ChatId;
  userId: UserId;
  /** When the camera was about to open, in milliseconds. */
  at: number;
  /** Files that looked like captures at that moment already. */
  skip?: string[];
  /** A recording that the user is being asked about. It is offered again however old it is. */
  recording?: string;
}

export interface PickerFileInfo {
  name: string;
  size: number;
  modifiedAt: number | null;
}

export type PickerOutcome =
  { kind: 'assets'; count: number } | { kind: 'canceled' | 'error' | 'none' };

export type CaptureDecision = { action: 'none' | 'discard' } | { action: 'resume'; chatId: ChatId };

export interface CaptureOffer<F> {
  offer?: F;
  remove: F[];
}

export const PICKER_CACHE_DIR = 'ImagePicker';
export const CAPTURE_MARK_MAX_AGE_MS = 30 * 60_000;
/** File times and the app's clock can differ a little. */
export const CAPTURE_FILE_SLACK_MS = 1000;
export const CAMERA_QUALITY = 0.85;
const MAX_SKIP = 32;
const MAX_CHAT_ID = 128;

const isCaptureName = (name: unknown): name is string =>
  typeof name === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.jpeg$/i.test(name);

export const isSinceMark = (modifiedAt: number | null, at: number): modifiedAt is number =>
  modifiedAt !== null && modifiedAt >= at - CAPTURE_FILE_SLACK_MS;

/** A clock that went backwards counts like a mark that is too old. */
const isUsable = (mark: CaptureMark, userId: UserId, now: number) =>
  mark.userId === userId && now >= mark.at && now - mark.at <= CAPTURE_MARK_MAX_AGE_MS;

export const encodeCaptureMark = (mark: CaptureMark) => JSON.stringify(mark);

export function parseCaptureMark(text: string | null): CaptureMark | undefined {
  const stored = parseRecord(text) ?? {};
  const { chatId, userId, at } = stored;
  if (typeof chatId !== 'string' || !chatId || chatId.length > MAX_CHAT_ID) return undefined;
  if (typeof userId !== 'string' || !userId) return undefined;
  if (typeof at !== 'number' || !Number.isFinite(at)) return undefined;
  const skip = Array.isArray(stored.skip) ? stored.skip.filter(isCaptureName) : [];
  return {
    chatId,
    userId,
    at,
    ...(skip.length > 0 && { skip: skip.slice(0, MAX_SKIP) }),
    ...(typeof stored.recording === 'string' && { recording: stored.recording }),
  };
}

export function decideCapture(
  mark: CaptureMark | undefined,
  outcome: PickerOutcome,
  userId: UserId,
  now: number,
): CaptureDecision {
  if (outcome.kind !== 'assets' || outcome.count < 1) return { action: 'none' };
  if (!mark || !isUsable(mark, userId, now)) return { action: 'discard' };
  return { action: 'resume', chatId: mark.chatId };
}

/** Of the captures made since the mark, the newest is offered and the others are removed. */
export function pickCapturedFile<F extends PickerFileInfo>(
  mark: CaptureMark | undefined,
  files: readonly F[],
  userId: UserId,
  now: number,
): CaptureOffer<F> {
  if (!mark) return { remove: [] };
  if (mark.recording) {
    const found = files.filter(({ name }) => name === mark.recording);
    return mark.userId === userId ? { offer: found[0], remove: [] } : { remove: found };
  }
  const candidates = files.filter(
    ({ name, modifiedAt }) =>
      isCaptureName(name) &&
      !mark.skip?.includes(name) &&
      isSinceMark(modifiedAt, mark.at) &&
      modifiedAt <= now + CAPTURE_FILE_SLACK_MS,
  );
  const offerable = isUsable(mark, userId, now) ? candidates.filter(({ size }) => size > 0) : [];
  const [offer] = offerable.sort((a, b) => b.modifiedAt! - a.modifiedAt!);
  return { offer, remove: candidates.filter((file) => file !== offer) };
}

export const filesAtMark = (files: readonly PickerFileInfo[], at: number): string[] =>
  files
    .filter(({ name, modifiedAt }) => isCaptureName(name) && isSinceMark(modifiedAt, at))
    .slice(0, MAX_SKIP)
    .map(({ name }) => name);
