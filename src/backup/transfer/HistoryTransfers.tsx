/**
 * Mounted for as long as an account runs. It watches for other devices' requests, and shows the sheet
 * that sends history or the one that receives it. The sheets and the backup code load on first use.
 */
import { useEffect, useRef, useState } from 'react';
import type { BackupAccess } from '#/backup/types';
import { type Off, offAll } from '#/base/listeners';
import { t } from '#/i18n/t';
import { isAppLocked, useAppLocked } from '#/lock/appLock';
import type { ChatApi, HistorySession, HistoryTransfer } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { lazySheet } from '#/ui/frame/lazySheet';
import { Alert } from '#/ui/overlays/dialogs';
import { askingDevice } from './historyCalls';
import { watchHistoryOffers } from './watchHistoryOffers';

const ReceiveSheet = lazySheet(async () => (await import('./ReceiveSheet')).ReceiveSheet);
const SendSheet = lazySheet(async () => (await import('./SendSheet')).SendSheet);

interface Props {
  api: ChatApi;
  access: BackupAccess;
  receiving: boolean;
  onCloseReceive(): void;
  /** Calls the listener whenever the server signals a change. */
  subscribeTick(listener: () => void): Off;
}

const showNotice = (transfer: HistoryTransfer) =>
  Alert.alert(
    t('shared.historySend.noticeTitle'),
    t('mob.historySend.notice', { device: askingDevice(transfer) }),
  );

/** The request to show. A closed one isn't offered again until the app restarts. */
function useHistoryOffers(calls: HistorySession, { access, subscribeTick }: Props) {
  const { ready, store } = access;
  const [offer, setOffer] = useState<HistoryTransfer>();
  const [closedIds] = useState(() => new Set<string>());
  const wake = useRef<() => void>(undefined);

  useEffect(() => {
    if (!ready) return;
    const watch = watchHistoryOffers({
      calls,
      store,
      isVisible: () => appLife.state() === 'active',
      isLocked: isAppLocked,
      onOffer: (found) => closedIds.has(found.id) || setOffer((shown) => shown ?? found),
      onNotice: showNotice,
    });
    wake.current = watch.wake;
    const onReturn = appLife.onState((state) => state === 'active' && watch.wake());
    return offAll(watch.stop, onReturn, subscribeTick(watch.wake));
  }, [calls, store, ready, closedIds, subscribeTick]);

  // Notices are held back while the app is locked.
  const isLocked = useAppLocked();
  useEffect(() => {
    if (!isLocked) wake.current?.();
  }, [isLocked]);

  function closeOffer() {
    if (offer) closedIds.add(offer.id);
    setOffer(undefined);
  }
  return { offer, closeOffer };
}

export function HistoryTransfers(props: Props) {
  const { api, access, receiving, onCloseReceive } = props;
  const [calls] = useState(() => api.historySession(access.userId));
  const { offer, closeOffer } = useHistoryOffers(calls, props);
  if (receiving) return <ReceiveSheet calls={calls} access={access} onClose={onCloseReceive} />;
  if (!offer) return null;
  return (
    <SendSheet key={offer.id} calls={calls} access={access} offer={offer} onClose={closeOffer} />
  );
}
