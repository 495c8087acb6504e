/** The record of a file that is being sent, its limits, and the row that shows it. */
import { abortError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { E2EE_MAX_FILE } from '#/crypto/sealedFile';
import type { OutgoingFile, SenderChoices } from '#/engine/liveChats.types';
import type { FileEntry, SendOwner } from '#/engine/queues.types';
import { formatBytes } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { clock, parseVoiceName } from '#/model/bodies/voiceName';
import {
  bodyTooLong,
  IMAGE_TYPES,
  MAX_BODY,
  MAX_UPLOAD,
  VIDEO_TYPES,
  wholeMb,
} from '#/model/chats/limits';
import { hhmm, todayLabel } from '#/model/messages/dayLabels';
import type { MessageKind, MessageRow } from '#/model/records';
import { cleanFileName } from '#/model/text/cleanText';
import type { UploadBody } from '#/net/types';
import { localAddresses } from '#/platform/localAddresses';

/** What this start of the app has of an unsent file. Everything else is in its entry of the outbox. */
export interface FileJob {
  readonly chatId: ChatId;
  readonly id: MessageId;
  /** Cleared once it has succeeded. Before that, nothing of the file may be uploaded or stored. */
  prepare?: OutgoingFile['prepare'];
  /** Missing after a restart, and if only the store has a copy of another app's file. */
  body?: UploadBody;
  release?: OutgoingFile['release'];
  /** Set once another app was asked for its file. */
  handedOver?: Promise<void>;
  /** Set when another app did not hand over its file, so there is no copy of it. */
  lossNotice?: 'due' | 'shown';
  /** Set while a delivery runs. */
  running?: { abort(reason: unknown): void };
}

/** The attempts of one file. */
export interface FileDelivery {
  readonly job: FileJob;
  readonly owner: SendOwner;
  readonly signal: AbortSignal;
  /** The message as it is now. Throws once it was removed or cancelled, or the account has changed. */
  entry(): FileEntry;
  /** Resolves to false if an earlier file must be resent first. */
  untilTurn(): Promise<boolean>;
}

export const uploadCancelled = () => abortError('upload cancelled');

/** In bytes. */
export const largestFile = (isEncrypted: boolean) => (isEncrypted ? E2EE_MAX_FILE : MAX_UPLOAD);

/** The notice for a file that is empty or too large; undefined if the size is fine. */
export function sizeProblem(size: number, isEncrypted: boolean): string | undefined {
  if (size === 0) return t('shared.file.empty');
  const limit = largestFile(isEncrypted);
  if (size <= limit) return undefined;
  const mb = wholeMb(limit);
  return t(isEncrypted ? 'shared.file.tooBigSecure' : 'shared.file.tooBig', { mb });
}

export const captionProblem = (caption: string) =>
  bodyTooLong(caption) ? t('shared.message.tooLong', { max: MAX_BODY }) : undefined;

function kindOf(type: string, seconds: number | undefined): MessageKind {
  if (seconds !== undefined) return 'audio';
  if (IMAGE_TYPES.includes(type)) return 'image';
  return VIDEO_TYPES.includes(type) ? 'video' : 'file';
}

export function fileContent(file: Pick<OutgoingFile, 'name' | 'type' | 'size'>, caption: string) {
  const fileName = cleanFileName(file.name);
  const seconds = parseVoiceName(fileName);
  return {
    kind: kindOf(file.type, seconds),
    text: caption,
    ...(seconds !== undefined && { duration: clock(seconds) }),
    fileName,
    fileSize: formatBytes(file.size),
  };
}

export function fileRow(
  id: MessageId,
  file: OutgoingFile,
  caption: string,
  choices: SenderChoices,
): MessageRow {
  return {
    id,
    from: 'me',
    ...fileContent(file, caption),
    ...choices,
    day: todayLabel(),
    time: hhmm(new Date()),
    status: 'sending',
    isNew: true,
    ...(file.preview && { preview: file.preview }),
  };
}

/** Creates a local address for a picture or voice note that was given as bytes. */
export function localPreview({ kind }: MessageRow, { body, type }: OutgoingFile) {
  if ((kind !== 'image' && kind !== 'audio') || 'uri' in body) return undefined;
  return localAddresses.create(body, type);
}
