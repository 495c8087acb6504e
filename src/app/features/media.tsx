/** Media around the conversation: attaching, review, share-in, recovery and sweep. */
import { useEffect } from 'react';
import type { Account } from '#/app/account/account';
import { accountState, useAccount, useLiveChats, useSyncState } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import type { ChatId } from '#/base/ids';
import { SWITCHED_SERVER } from '#/base/serverList';
import { createStore, useStore, useStorePart } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import { largestFile } from '#/engine/sending/fileJobs';
import { ShareIn } from '#/inbox/shareIn/ShareIn';
import { useAppLocked } from '#/lock/appLock';
import { attach } from '#/media/attach/attach';
import { sendRecovered, sendReviewed, sendTextFile } from '#/media/attach/sendMedia';
import type { AttachTarget } from '#/media/attach/types';
import {
  askAboutRecovered,
  type PendingCapture,
  takePendingCapture,
} from '#/media/capture/pendingCapture';
import { sweepTemporaryFiles } from '#/media/files/sweep';
import { discard } from '#/media/files/temporaryFiles';
import type { MediaPreviewProps } from '#/media/review/MediaPreview';
import { voiceFile } from '#/media/voice/voiceClip';
import type { ChatRow } from '#/model/records';
import type { PickedAsset } from '#/platform/pickers.types';
import { shareReceiver } from '#/platform/shareReceiver';
import { lazySheet } from '#/ui/frame/lazySheet';
import { initPhotoPref } from '#/ui/prefs/photoPref';

/**
 * Brings picked files, voice clips, long texts and shares from other apps into a chat. Senders
 * work on an AttachTarget, which ties one chat to the account's engine, size limit and abort
 * signal. Assets that need a look first go into openReview, from which Review sends them. A
 * pending capture found when the account starts waits in heldCapture until the app is unlocked,
 * and is then offered in its chat or discarded.
 */
const MediaPreview = lazySheet<MediaPreviewProps>(
  async () => (await import('#/media/review/MediaPreview')).MediaPreview,
  ({ assets }) => assets !== undefined,
);

/**
 * The chat id is kept with the assets, so a send from the review goes to the chat they were picked
 * for, even if another one is open by then.
 */
const openReview = accountState(() =>
  createStore<{ chatId: ChatId; assets: PickedAsset[] } | undefined>(undefined),
);
/**
 * Holds a capture that has not been offered yet. It is filled by holdCapture and emptied by
 * useRecoveredCapture.
 */
const heldCapture = accountState(() => createStore<PendingCapture | undefined>(undefined));

/** In bytes. The chat can become encrypted while the camera or the review is open. */
const maxBytesIn = (rows: readonly ChatRow[], chatId?: ChatId) =>
  largestFile(rows.some(({ id, e2ee }) => id === chatId && e2ee));

/** One chat of the account, for `attach` and the other senders in `media/attach`. */
function attachTarget(account: Account, chatId: ChatId): Required<AttachTarget> {
  // This is the function and not its result. Each send asks the engine anew, so a target that
  // outlives a long pick doesn't use an old snapshot.
  const operations = account.engine.snapshot;
  return {
    chatId,
    signal: account.signal,
    // Reads the rows at each call instead of fixing the limit when the target is made.
    maxBytes: () => maxBytesIn(account.chats.get(), chatId),
    sendFile: (file, caption) => operations().sendFile(chatId, file, caption),
    send: (body) => void operations().send(chatId, body),
    review(assets) {
      // The account can end while the picker is open.
      if (account.signal.aborted) for (const asset of assets) void discard(asset);
      else openReview.of(account).set({ chatId, assets });
    },
  };
}

type FileCommands = Pick<ChatScreenProps, 'onAttach' | 'onVoice' | 'onSendText'>;

export function useFileCommands({ id: chatId }: ChatRow): FileCommands {
  const account = useAccount();
  const target = attachTarget(account, chatId);
  return {
    onAttach: (kind) => void attach(kind, target),
    // The clip counts as taken at once: true is returned without looking at the result of
    // sendFile.
    onVoice(clip) {
      target.sendFile(voiceFile(clip));
      return true;
    },
    // Goes to the engine directly, because the target's sendFile has no parameter for the message
    // replied to. The empty string is the caption.
    onSendText: (text, name, replyTo) =>
      sendTextFile(text, name, (file) =>
        account.engine.snapshot().sendFile(chatId, file, '', { replyTo }),
      ),
  };
}

function Review() {
  const account = useAccount();
  const store = openReview.use();
  const review = useStore(store);
  // Recomputed from the rows while the review is open. Without a review no row matches, so
  // largestFile gets false.
  const maxBytes = useStorePart(account.chats, (rows) => maxBytesIn(rows, review?.chatId));
  return (
    <MediaPreview
      assets={review?.assets}
      maxBytes={maxBytes}
      onSend={(items) => review && void sendReviewed(items, attachTarget(account, review.chatId))}
      onClose={() => store.set(undefined)}
    />
  );
}

/** Keeps a capture until it can be offered. It is deleted if the account ends first. */
function holdCapture(account: Account, capture: PendingCapture | undefined): void {
  // There may be no pending capture, and then nothing is stored and no clean-up is registered.
  if (!capture) return;
  const held = heldCapture.of(account);
  held.set(capture);
  // By the time the account ends, the capture may have been taken out of the store to be offered.
  // The comparison deletes it only if it is still the one held.
  account.onEnd(() => {
    if (held.get() === capture) void discard(capture.asset);
  });
}

/**
 * Opens the chat before asking, so the user answers with that conversation in front. The answer
 * decides whether the file is held again, sent or deleted.
 */
async function offerCapture(account: Account, chat: ChatRow, capture: PendingCapture) {
  account.navigation.open(chat.id);
  const answer = await askAboutRecovered(chat.name);
  if (answer === 'later') holdCapture(account, capture);
  else if (answer === 'send') await sendRecovered(capture.asset, attachTarget(account, chat.id));
  else await discard(capture.asset);
}

/**
 * A chat that fails one of these checks counts as missing for useRecoveredCapture. A frozen chat,
 * for example, gives no match, and once the chats are live the capture is discarded.
 */
const canTakeCapture = (chat: ChatRow) =>
  chat.live && !chat.removed && !chat.frozen && !chat.blocked;

function useRecoveredCapture(): void {
  const account = useAccount();
  const held = heldCapture.use();
  const capture = useStore(held);
  const isLocked = useAppLocked();
  const { live } = useLiveChats();
  const chat = useStorePart(
    account.chats,
    (rows) => capture && rows.find((row) => row.id === capture.chatId && canTakeCapture(row)),
  );
  useEffect(() => {
    // Until the first sync, a missing chat may still appear.
    if (!capture || isLocked || (!chat && !live)) return;
    // Must come before the offer. A change of the chat's row reruns the effect, which then finds
    // no capture and doesn't ask twice. It also puts the capture out of reach of the clean-up in
    // holdCapture.
    held.set(undefined);
    void (chat ? offerCapture(account, chat, capture) : discard(capture.asset));
  }, [account, held, capture, isLocked, chat, live]);
}

/**
 * ShareIn stays rendered while the app is locked or has no user, and active tells it to hold back.
 * Shared assets go through the review, while a file passed to sendFile goes straight to the chat.
 */
function SharedFromOtherApps() {
  const account = useAccount();
  const isLocked = useAppLocked();
  return (
    <ShareIn
      chats={account.chats}
      sync={useSyncState()}
      active={Boolean(account.userId) && !isLocked}
      onOpen={(chatId) => account.navigation.open(chatId)}
      onReview={(chatId, assets) => attachTarget(account, chatId).review(assets)}
      sendFile={(chatId, file) => attachTarget(account, chatId).sendFile(file)}
    />
  );
}

/**
 * The hook draws nothing. It is called here so that it runs for as long as the overlay is mounted.
 */
function MediaOverlay() {
  useRecoveredCapture();
  return (
    <>
      <SharedFromOtherApps />
      <Review />
    </>
  );
}

export const media: Feature = {
  readAtStart: [initPhotoPref],
  startShell() {
    // After a server switch, the share that started the app isn't taken up. The receiver can be
    // absent, hence the optional call.
    if (SWITCHED_SERVER) shareReceiver?.ignoreStartLink();
    void sweepTemporaryFiles();
    return undefined;
  },
  startAccount(account) {
    // Pending captures are looked up by user id, so an account without one, as in the demo,
    // recovers nothing.
    if (!account.userId) return;
    void takePendingCapture(account.userId).then((capture) => holdCapture(account, capture));
  },
  Overlay: MediaOverlay,
};
