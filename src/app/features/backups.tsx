/** Backups in the settings, and moving history between the account's devices. */
import { useEffect } from 'react';
import { accountState, useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { HistoryTransfers } from '#/backup/transfer/HistoryTransfers';
import type { BackupAccess } from '#/backup/types';
import { isAbortError } from '#/base/errors';
import { createListeners } from '#/base/listeners';
import { createStore, useStore } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import { chatApi } from '#/net/clients';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { lazySheet } from '#/ui/frame/lazySheet';

/**
 * Splits backups into a card of buttons in the settings and an overlay that holds the sheets. The
 * buttons write a per-account store and the overlay reads it, so at most one sheet is chosen at a
 * time. Both depend on `accountAccess` and render nothing without it. After a restore or transfer,
 * `reload` notifies `restored`, through which the card calls the settings' `onRestored`.
 */
const BackupCard = lazyScreen(async () => (await import('#/backup/sheets/BackupCard')).BackupCard);
const CreateSheet = lazySheet(
  async () => (await import('#/backup/sheets/CreateSheet')).CreateSheet,
);
const RestoreSheet = lazySheet(
  async () => (await import('#/backup/sheets/RestoreSheet')).RestoreSheet,
);

/**
 * The open sheet. It is kept outside the settings, which a tapped notification closes: that must not
 * cancel a backup or delete one that isn't saved yet.
 */
const openSheet = accountState(() =>
  createStore<'create' | 'restore' | 'receive' | undefined>(undefined),
);
const openers = accountState((account) => {
  const { set } = openSheet.of(account);
  return {
    onCreate: () => set('create'),
    onRestore: () => set('restore'),
    onGetHistory: () => set('receive'),
  };
});

/** Notified when a backup or a transfer has written into the store. */
const restored = accountState(() => createListeners());

/** Undefined in the demo. */
const accountAccess = accountState((account): Omit<BackupAccess, 'ready'> | undefined => {
  const { userId, local, engine } = account;
  // Both the user id and the local store are needed, because a backup belongs to a user and is
  // read from and written to that store.
  if (!userId || !local) return undefined;
  const { restoreContext, reloadLocal } = engine.snapshot();
  return {
    userId,
    store: local,
    context: restoreContext,
    // Listeners are notified before the reload has finished, and also if it then fails, so
    // `onRestored` can't count on the chats being reloaded. Nothing is returned to wait for.
    reload(chatIds) {
      restored.of(account).notify();
      void reloadLocal(chatIds).catch((error) => {
        // An account that has ended has no screens to update.
        if (!isAbortError(error)) throw error;
      });
    },
  };
});

function useBackupAccess(): BackupAccess | undefined {
  const access = accountAccess.use();
  const { live } = useLiveChats();
  // `ready` is joined here because it changes with the connection, while the rest belongs to the
  // account. The result is a new object on every render, so it makes a poor effect dependency.
  return access && { ...access, ready: live };
}

function Sheets() {
  const { events } = useAccount();
  const access = useBackupAccess();
  const store = openSheet.use();
  const shown = useStore(store);
  // This check must come after the hooks, which have to run on every render. Past it,
  // `HistoryTransfers` stays mounted whichever sheet is open; 'receive' only switches its
  // `receiving` prop, whereas the other two sheets are mounted on demand.
  if (!access) return null;
  const close = () => store.set(undefined);
  return (
    <>
      {shown === 'create' && <CreateSheet access={access} onClose={close} />}
      {shown === 'restore' && <RestoreSheet access={access} onClose={close} />}
      <HistoryTransfers
        api={chatApi}
        access={access}
        receiving={shown === 'receive'}
        onCloseReceive={close}
        subscribeTick={events.signal.subscribe}
      />
    </>
  );
}

function Card({ onRestored }: { onRestored(): void }) {
  const access = accountAccess.use();
  const actions = openers.use();
  const { subscribe } = restored.use();
  // The effect hands back what `subscribe` returns as its clean-up. An `onRestored` with a new
  // identity on each render would subscribe anew each time.
  useEffect(() => subscribe(onRestored), [subscribe, onRestored]);
  return access && <BackupCard {...actions} />;
}

/**
 * The type narrows the result to `onGetHistory`, but the object still carries `onCreate` and
 * `onRestore`. Spreading it into a screen's props passes those along too.
 */
export const useHistoryRequest = (): Pick<ChatScreenProps, 'onGetHistory'> => openers.use();

export const backups: Feature = {
  Overlay: Sheets,
  useSettingsInputs: () => ({ backup: (onRestored) => <Card onRestored={onRestored} /> }),
};
