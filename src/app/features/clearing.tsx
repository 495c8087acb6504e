/** Clearing a conversation, from its settings or from its row in the chat list. */
import type { Account } from '#/app/account/account';
import { accountState, useCloseWithChat } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import type { ChatId } from '#/base/ids';
import { createStore, useStore } from '#/base/store';
import { type ClearTarget, clearTarget } from '#/chatSettings/clear/clearTarget';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow } from '#/model/records';
import { lazySheet } from '#/ui/frame/lazySheet';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { toast } from '#/ui/overlays/toast';

/**
 * Clears a chat from two entry points that meet in one sheet. `openClear` works out what can be
 * cleared and returns a step that writes a per-account request; the overlay shows the sheet while
 * a request is set. The target in the request carries the operations, which run the engine's clear
 * and then announce the emptied chat and show a toast.
 */
const ClearChatSheet = lazySheet(
  async () => (await import('#/chatSettings/clear/ClearChatSheet')).ClearChatSheet,
);

const request = accountState(() =>
  createStore<{ chatId: ChatId; target: ClearTarget } | undefined>(undefined),
);

/** The step that opens the sheet, if the chat can be cleared at all. */
export function openClear(account: Account, chat: ChatRow): (() => void) | undefined {
  const { clearLocal, clearAll } = account.engine.snapshot();
  // Wraps an engine operation with its follow-up. If `clear` rejects, neither the event nor the
  // toast happens and the error goes to the caller.
  const clearWith = (clear: typeof clearAll, doneKey: TextKey) => async (chatId: ChatId) => {
    await clear(chatId);
    // A stopped engine resolves without having cleared anything.
    if (account.signal.aborted) return;
    account.events.chatEmptied.notify(chatId);
    toast(t(doneKey));
  };
  const target = clearTarget(chat, {
    device: clearWith(clearLocal, 'web.chat.cleared'),
    everyone: clearWith(clearAll, 'web.chat.clearAllDone'),
  });
  // The target is worked out when `openClear` is called, and the returned step only stores it. An
  // undefined target is passed on, so callers can leave the entry out.
  return target && (() => request.of(account).set({ chatId: chat.id, target }));
}

function ClearChat() {
  const store = request.use();
  const shown = useStore(store);
  // Must run before the early return, since hooks are called on every render; hence the optional
  // `chatId`.
  useCloseWithChat(store, shown?.chatId);
  if (!shown) return null;
  const { chatId, target } = shown;
  // Keyed by chat, so a request for another chat gets a fresh sheet.
  return <ClearChatSheet key={chatId} target={target} onClose={() => store.set(undefined)} />;
}

function rowActions(account: Account, chat: ChatRow, actions: SheetAction[]): SheetAction[] {
  // `open` is false for a removed chat or a space, and undefined when there is nothing to clear.
  // Either way the menu stays unchanged.
  const open = !chat.removed && chat.type !== 'space' && openClear(account, chat);
  if (!open) return actions;
  const clear: SheetAction = {
    label: t('shared.clear.menu'),
    icon: 'closeCircle',
    group: 1,
    danger: true,
    onPress: () => afterSheet(open),
  };
  // Inserts after the last entry that isn't marked as dangerous. With two plain entries and one
  // dangerous one, the last plain index is 1, so this goes to 2, ahead of the dangerous one. If
  // all are dangerous, it goes first.
  return actions.toSpliced(actions.findLastIndex(({ danger }) => !danger) + 1, 0, clear);
}

export const clearing: Feature = {
  Overlay: ClearChat,
  rowActions,
};
