/**
 * What another app has shared and the user hasn't yet chosen a chat for. Each private copy is
 * either handed on by `take` or removed here.
 */
import { createStore } from '#/base/store';
import { t } from '#/i18n/t';
import { discard } from '#/media/files/temporaryFiles';
import { MAX_PICK } from '#/media/photos/photoEdit';
import { type IncomingShare, incomingShare } from '#/model/files/incomingShare';
import type { ReceivedShare, ShareReceiver } from '#/platform/shareReceiver.types';
import { Alert } from '#/ui/overlays/dialogs';

const addressesOf = (share?: IncomingShare) =>
  share ? [...share.media, ...share.files].map(({ uri }) => uri) : [];

export function removeCopies(uris: readonly string[]): void {
  for (const uri of uris) void discard(uri);
}

export function createWaitingShare(receiver: ShareReceiver | null) {
  const share = createStore<IncomingShare | undefined>(undefined);
  let isClosed = false;

  function take(): IncomingShare | undefined {
    const taken = share.get();
    share.set(undefined);
    return taken;
  }

  const discardWaiting = () => removeCopies(addressesOf(take()));

  function accept(received: ReceivedShare | null) {
    const next = isClosed ? undefined : incomingShare(received, MAX_PICK);
    const kept = addressesOf(next);
    // This includes the items beyond the limit.
    removeCopies(
      (received?.files ?? []).map(({ path }) => path).filter((uri) => !kept.includes(uri)),
    );
    if (!next) return;
    discardWaiting();
    share.set(next);
  }

  const fetch = () =>
    void receiver
      ?.take()
      .then(accept, () => Alert.alert(t('mob.share.failedTitle'), t('mob.share.failedBody')));

  return {
    share,
    take,
    discard: discardWaiting,
    /** While nobody listens, a share waits with the system. */
    listen() {
      fetch();
      return receiver?.onArrival(fetch);
    },
    close() {
      isClosed = true;
      discardWaiting();
    },
  };
}
