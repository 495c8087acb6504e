/**
 * Asks which chat gets what another app has shared. Text goes into the chat's draft, photos and
 * videos to the review, and files are sent after a confirmation.
 */
import { useEffect, useState } from 'react';
import type { ChatId } from '#/base/ids';
import { type Store, useStore } from '#/base/store';
import { ForwardSheet } from '#/chat/menus/ForwardSheet';
import type { OutgoingFile } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { sendSharedFiles } from '#/media/attach/sendMedia';
import { drafts } from '#/model/chats/drafts';
import { draftWithShared, type IncomingShare, type SharedFile } from '#/model/files/incomingShare';
import type { ChatRow } from '#/model/records';
import { cleanFileName } from '#/model/text/cleanText';
import type { PickedAsset } from '#/platform/pickers.types';
import { shareReceiver } from '#/platform/shareReceiver';
import type { SyncState } from '#/ui/feedback/OfflineNotice';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { createWaitingShare, removeCopies } from './waitingShare';

export type SharedAsset = PickedAsset;

export interface ShareInProps {
  chats: Store<ChatRow[]>;
  sync?: SyncState;
  /** A user is signed in and the app isn't locked. */
  active: boolean;
  /** A chat that is already open must stay mounted, or it would lose a recording or an edit. */
  onOpen(chatId: ChatId): void;
  onReview(chatId: ChatId, assets: SharedAsset[]): void;
  sendFile(chatId: ChatId, file: OutgoingFile): boolean;
}

/**
 * Shows the choice of a chat while a share waits and the app is active. Picking a chat hands the
 * share to `deliver`; closing the sheet discards it together with its copies.
 */
export function ShareIn(props: ShareInProps) {
  const { active } = props;
  // The initialiser runs once, so every render sees the same store and the effects below don't
  // start again.
  const [waiting] = useState(() => createWaitingShare(shareReceiver));
  const share = useStore(waiting.share);
  // Listening begins with a fetch, which picks up a share that arrived while the app was inactive.
  // Going inactive ends the listening but keeps a share that was already fetched, so its sheet
  // comes back later.
  useEffect(() => (active ? waiting.listen() : undefined), [waiting, active]);
  // On unmount this removes the copies of a share still waiting. A fetch that is still running
  // then finds the store closed, and its copies are removed on arrival.
  useEffect(() => waiting.close, [waiting]);
  function onPick(chat: ChatRow) {
    // Taking empties the store, which also hides the sheet. A second tap gets undefined, so
    // nothing is delivered twice.
    const taken = waiting.take();
    if (taken) deliver(taken, chat, props);
  }
  if (!share || !active) return null;
  const { chats, sync } = props;
  return <ChatChoice {...{ chats, sync, share, onPick }} onClose={waiting.discard} />;
}

interface ChatChoiceProps extends Pick<ShareInProps, 'chats' | 'sync'> {
  share: IncomingShare;
  onPick(chat: ChatRow): void;
  onClose(): void;
}

function ChatChoice({ chats, share, ...actions }: ChatChoiceProps) {
  const what = summaryOf(share);
  return (
    <ForwardSheet
      visible
      chats={useStore(chats).filter(({ live }) => live)}
      title={what ? t('mob.share.titleWith', { what }) : t('mob.share.title')}
      closeLabel={t('mob.share.close')}
      {...actions}
    />
  );
}

/**
 * Media of any other type counts as a photo, both in the summary and in the review.
 */
const isVideo = ({ type }: SharedFile) => type.startsWith('video/');

/**
 * Three media files with one video among them give two photos and one video. Missing text and
 * counts of zero drop out, and if nothing is left, the title without a summary is used.
 */
function summaryOf({ text, media, files }: IncomingShare): string {
  const videos = media.filter(isVideo).length;
  const counted = (key: TextKey, count: number) => count > 0 && t(key, { count });
  const parts = [
    text && t('mob.share.whatText'),
    counted('mob.share.whatPhotos', media.length - videos),
    counted('mob.share.whatVideos', videos),
    counted('mob.share.whatFiles', files.length),
  ];
  return parts.filter(Boolean).join(', ');
}

/**
 * A size of 0 is passed on as undefined, so it reads as not given instead of as an empty file.
 */
const sharedAsset = (file: SharedFile): SharedAsset => ({
  uri: file.uri,
  width: file.width,
  height: file.height,
  type: isVideo(file) ? 'video' : 'image',
  mimeType: file.type,
  fileName: file.name,
  fileSize: file.size || undefined,
});

/**
 * The draft is stored before the chat opens, and the review comes after, when its chat has been
 * asked for. The question about files isn't awaited, so a share with both media and files starts
 * both.
 */
function deliver({ text, media, files }: IncomingShare, chat: ChatRow, props: ShareInProps) {
  if (text) drafts.set(chat.id, draftWithShared(drafts.get(chat.id), text));
  props.onOpen(chat.id);
  if (media.length > 0) props.onReview(chat.id, media.map(sharedAsset));
  if (files.length > 0) void askAndSend(files, chat, props);
}

/**
 * The share has already left the waiting store, so nothing else will remove these copies. A yes
 * hands them to `sendSharedFiles`, and a no removes them here.
 */
async function askAndSend(files: SharedFile[], chat: ChatRow, { sendFile }: ShareInProps) {
  const body =
    files.length === 1
      ? t('mob.share.fileOne', { name: cleanFileName(files[0]!.name), chat: chat.name })
      : t('mob.share.fileMany', { count: files.length, chat: chat.name });
  if (await confirmAsk(t('mob.share.fileTitle'), body, t('mob.attach.recoveredSend'))) {
    await sendSharedFiles(files, { sendFile: (file) => sendFile(chat.id, file) });
  } else {
    removeCopies(files.map(({ uri }) => uri));
  }
}
