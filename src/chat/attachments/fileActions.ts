/** Opening, saving and sharing a message's attachment. Every failure ends in an alert. */

import { isAbortError } from '#/base/errors';
import type { ChatView } from '#/chat/chatView';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { needSettings } from '#/media/attach/alerts';
import {
  openAttachment,
  PackageFileError,
  SavePermissionError,
  saveFileToFolder,
  saveToGallery,
  shareAttachment,
} from '#/media/files/attachments';
import { isProtected } from '#/model/chats/protection';
import { previewKind } from '#/model/files/previewText';
import type { MessageRow } from '#/model/records';
import { appLife } from '#/platform/appLife';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';

const nameOf = ({ fileName, kind }: MessageRow) =>
  fileName || (kind === 'video' ? 'video.mp4' : t('mob.chat.fileFallback'));

/** An abort means that the account has ended, so there is nobody left to tell. */
function report(error: unknown, title: TextKey, body: TextKey) {
  if (!isAbortError(error)) Alert.alert(t(title), t(body));
}

const reportNotOpened = (error: unknown) =>
  error instanceof PackageFileError
    ? report(error, 'mob.chat.apkTitle', 'mob.chat.apkBody')
    : report(error, 'mob.chat.fileOpenFailedTitle', 'mob.chat.fileOpenFailedBody');

/** What a press on a file or video does. */
export function openFile(view: Pick<ChatView, 'props' | 'openSheet'>, message: MessageRow): void {
  if (!message.mediaId) return;
  if (message.kind === 'video') view.openSheet({ kind: 'viewer', messageId: message.id });
  else if (previewKind(message.fileName))
    view.openSheet({ kind: 'filePreview', messageId: message.id });
  else if (isProtected(view.props().chat))
    Alert.alert(t('shared.protect.title'), t('shared.protect.fileRefused'));
  else void openElsewhere(message);
}

/** Ids of the attachments that are being fetched for another app. */
const handingOver = new Set<string>();

/** A large file takes a while, and pressing again meanwhile must not open it twice. */
async function handOver(message: MessageRow, work: (id: string, name: string) => Promise<void>) {
  const { mediaId } = message;
  if (!mediaId || handingOver.has(mediaId)) return;
  handingOver.add(mediaId);
  // The other app may never report back, so leaving for it also ends the wait.
  const stopWatching = appLife.onState(() => handingOver.delete(mediaId));
  await work(mediaId, nameOf(message)).catch(reportNotOpened);
  stopWatching();
  handingOver.delete(mediaId);
}

export const openElsewhere = (message: MessageRow) => handOver(message, openAttachment);
export const shareMedia = (message: MessageRow) => handOver(message, shareAttachment);

/** Photos and videos go to the gallery, files into a folder that the user picks. True when saved. */
export async function saveMedia(message: MessageRow): Promise<boolean> {
  const { mediaId, kind } = message;
  if (!mediaId) return false;
  const isForGallery = kind === 'image' || kind === 'video';
  try {
    if (isForGallery) await saveToGallery(mediaId, nameOf(message), kind);
    else if (!(await saveFileToFolder(mediaId, nameOf(message)))) return false;
  } catch (error) {
    if (error instanceof SavePermissionError) needSettings(t('mob.chat.permGallery'));
    else report(error, 'mob.chat.saveFailedTitle', 'mob.chat.saveFailedBody');
    return false;
  }
  toast(t(isForGallery ? 'mob.chat.savedGallery' : 'mob.chat.savedFile'));
  return true;
}
