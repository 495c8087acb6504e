/** Backups in the settings, and moving history between the account's devices. */
import { useEffect } from 'react';
import { accountState, useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { HistoryTransfers } from '#/backup/transfer/HistoryTransfers';
import type { BackupAccess } from '#/backup/types';
import { isAbortError } from '#/base/errors';
import { createListeners } from '#/base/listeners';
import { createStore, useStore } from '#/base/store';
import { chatApi } from '#/net/clients';
import { lazyScreen } from '#/ui/frame/lazyScreen';

const BackupCard = lazyScreen(async () => (await import('#/backup/sheets/BackupCard')).BackupCard);

const isReceiving = accountState(() => createStore(false));
/** Notified when a backup or a transfer has written into the store. */
const restored = accountState(() => createListeners());

/** Undefined in the demo. */
const accountAccess = accountState((account): Omit<BackupAccess, 'ready'> | undefined => {
  const { userId, local, engine } = account;
  if (!userId || !local) return undefined;
  const { restoreContext, reloadLocal } = engine.snapshot();
  return {
    userId,
    store: local,
    context: restoreContext,
    reload(chatIds) {
      restored.of(account).notify();
      void reloadLocal(chatIds).catch((error) => {
        // An account that has ended has no screens to update.
        if (!isAbortError(error)) throw error;
      });
    },
    getHistory: () => isReceiving.of(account).set(true),
  };
});

function useBackupAccess(): BackupAccess | undefined {
  const access = accountAccess.use();
  const { live } = useLiveChats();
  return access && { ...access, ready: live };
}

function Transfers() {
  const { events } = useAccount();
  const access = useBackupAccess();
  const store = isReceiving.use();
  const receiving = useStore(store);
  if (!access) return null;
  return (
    <HistoryTransfers
      api={chatApi}
      access={access}
      receiving={receiving}
      onCloseReceive={() => store.set(false)}
      subscribeTick={events.signal.subscribe}
    />
  );
}

function Card({ onRestored }: { onRestored(): void }) {
  const access = useBackupAccess();
  const { subscribe } = restored.use();
  useEffect(() => subscribe(onRestored), [subscribe, onRestored]);
  return access && <BackupCard access={access} />;
}

export const backups: Feature = {
  Overlay: Transfers,
  useSettingsInputs: () => ({ backup: (onRestored) => <Card onRestored={onRestored} /> }),
  useChatInputs(chat) {
    const access = accountAccess.use();
    return chat.live ? { onGetHistory: access?.getHistory } : undefined;
  },
};
