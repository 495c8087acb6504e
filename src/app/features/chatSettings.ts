/** The settings of the open chat, the account's defaults that they refer to, and the row "info". */
import type { Account } from '#/app/account/account';
import { accountState, useAccount } from '#/app/account/useAccount';
import { type AccountDefaults, settingsHandlers } from '#/app/chats/settingsHandlers';
import type { Feature } from '#/app/feature';
import { accountPeople, usePickablePeople } from '#/app/people/accountPeople';
import { createStore, useStore, whileKey } from '#/base/store';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { useSaveToPhone } from '#/people/discovery/useSaveToPhone';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { openClear } from './clearing';
import { groupHistorySettings } from './groupHistory';
import { openIntegrations } from './integrations';
import { openInvite } from './invites';

/** The storage and auto-delete period of chats that follow the general setting. */
export const accountDefaults = accountState(() =>
  createStore<AccountDefaults>({ general: 'device' }),
);

/** Another device may change the defaults, so they are read again whenever the user navigates. */
function followDefaults(account: Account) {
  const defaults = accountDefaults.of(account);
  // The key joins the tab and the open chat. Opening a chat from the calls tab turns
  // `calls:undefined` into `calls:` plus the chat's id, which starts a new read. Other fields of
  // the navigation state don't enter the key.
  return whileKey(
    account.navigation.state,
    ({ tab, openId }) => `${tab}:${openId}`,
    () => {
      // Each read has its own flag, which the clean-up below clears. An answer that arrives after
      // the next navigation is then ignored and can't overwrite a newer one.
      let isCurrent = true;
      chatApi.getPrivacy().then(
        ({ storage: general = 'device', retention: generalRetention }) => {
          const now = defaults.get();
          // Setting an equal but new object would needlessly notify the store's readers. A missing
          // `storage` counts as 'device', the store's initial value, so such an answer with no
          // retention changes nothing at first.
          const isSame = now.general === general && now.generalRetention === generalRetention;
          if (isCurrent && !isSame) defaults.set({ general, generalRetention });
        },
        () => {
          // The previous values stay until the next navigation.
        },
      );
      return () => {
        isCurrent = false;
      };
    },
  );
}

/**
 * Joins the account's defaults, the handlers for this chat and the pieces of neighbouring
 * features. All hooks run for every type of chat, with the conditions passed as arguments, because
 * their order must not change between renders.
 */
export function useChatSettings(chat: ChatRow): ChatSettingsHandlers {
  const account = useAccount();
  const { knownFor, lookupKnown: lookup } = accountPeople.use();
  const defaults = useStore(accountDefaults.use());
  // Candidates are for adding members, so they are requested only in a group where the user is an
  // admin.
  const candidates = usePickablePeople(chat.type === 'group' && !!chat.admins?.includes('me'));
  // In a private chat the first member id is the other person. Other chats have no peer to save as
  // a contact.
  const peer = chat.type === 'private' ? chat.memberIds[0] : undefined;
  const onSaveContact = useSaveToPhone(knownFor, peer, chat.name);
  // Encryption becomes available when the key manager appears.
  useStore(account.e2ee);
  // The two spreads don't compete: the type of `settingsHandlers` leaves out the keys that the
  // defaults supply.
  return {
    ...defaults,
    ...settingsHandlers(account, chat, { candidates, lookup }),
    groupHistory: groupHistorySettings(chat),
    onSaveContact,
    onClear: openClear(account, chat),
    onInvite: chat.type === 'private' ? undefined : () => openInvite(account, chat),
    onIntegrations:
      chat.type === 'group' && !chat.e2ee ? () => openIntegrations(account, chat.id) : undefined,
  };
}

function rowActions({ navigation }: Account, chat: ChatRow, actions: SheetAction[]): SheetAction[] {
  // Demo chats, removed chats and spaces keep their menu as it is.
  if (!chat.live || chat.removed || chat.type === 'space') return actions;
  const info: SheetAction = {
    label: t('shared.rowMenu.info'),
    icon: 'info',
    group: 0,
    onPress: () => navigation.openSettings(chat.id),
  };
  // Inserts after the last entry of group 0. With groups 0, 0, 1 the last index is 1, so the entry
  // lands at 2, before group 1. With no such entry, -1 + 1 puts it first. `toSpliced` returns a
  // new array and leaves `actions` unchanged.
  return actions.toSpliced(actions.findLastIndex(({ group }) => group === 0) + 1, 0, info);
}

export const chatSettings: Feature = {
  startAccount(account) {
    // Without a user id nothing is fetched, and the defaults keep their initial value.
    if (account.userId) account.onEnd(followDefaults(account));
  },
  rowActions,
};
