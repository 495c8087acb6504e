/** The operations behind a chat's settings. What the chat's kind or the user's role rules out is left out. */
import type { Account } from '#/app/account/account';
import type {
  ChatSettingsHandlers,
  EncryptionHandlers,
  MemberHandlers,
} from '#/chatSettings/types';
import { removeE2eeNotice } from '#/crypto/notices';
import type { ChatRow } from '#/model/records';
import { createChatRemoval } from './chatRemoval';

/**
 * Assembles the callbacks of a chat's settings by spreading fragments over a common base. A
 * fragment that doesn't apply adds no key, so a missing handler means that the operation isn't
 * offered. Most handlers bind the chat's id to an engine operation, while zooming and opening a
 * person go to the navigation, and leaving or deleting goes through the removal helper.
 */
type Handlers = Partial<ChatSettingsHandlers>;
/** What the chat's settings take from the account's. */
export type AccountDefaults = Pick<ChatSettingsHandlers, 'general' | 'generalRetention'>;
type People = Pick<MemberHandlers, 'candidates' | 'lookup'>;

export function settingsHandlers(
  account: Account,
  chat: ChatRow,
  people: People,
): Omit<ChatSettingsHandlers, keyof AccountDefaults> {
  const live = account.engine.snapshot();
  const { id, type, name, hue, photo } = chat;
  // Spreading `false` adds nothing. A group therefore gets the encryption, shared and group parts,
  // a private chat gets encryption and perhaps `onBlock`, and a channel gets the shared part
  // alone.
  return {
    isAdmin: chat.admins?.includes('me') ?? false,
    onMute: (muted) => live.setMuted(id, muted),
    onStorage: (choice) => live.setStorage(id, choice),
    onRetention: (seconds) => live.setRetention(id, seconds),
    // One callback covers both changes: a role sets it, and a missing role removes the member.
    onChangeMember: (userId, role) =>
      role ? live.setRole(id, userId, role) : live.removeMember(id, userId),
    onProtect: (on) => live.setProtect(id, on),
    onZoom: () => account.navigation.zoom({ name, hue, photo }),
    ...(type !== 'channel' && { e2ee: encryptionHandlers(account, chat) }),
    ...(type === 'private' ? directHandlers(account, chat) : sharedHandlers(account, chat)),
    ...(type === 'group' && groupHandlers(account, chat, people)),
  };
}

function directHandlers({ engine }: Account, { id, memberIds: [peer] }: ChatRow): Handlers {
  // The peer is the first member id. With an empty `memberIds` there is nobody to block, so
  // `onBlock` is left out.
  return peer ? { onBlock: (blocked) => engine.snapshot().setBlocked(id, peer, blocked) } : {};
}

/** For groups and channels. */
function sharedHandlers(account: Account, chat: ChatRow): Handlers {
  const live = account.engine.snapshot();
  const removal = createChatRemoval(account);
  return {
    onRename: (title) => live.rename(chat.id, title),
    onAbout: (text) => live.setAbout(chat.id, text),
    onPhoto: (photo) => live.setChatPhoto(chat.id, photo),
    // `void` drops the promise, so the caller can't wait for the chat to be left.
    onLeave: () => void removal.leave(chat),
    ...(chat.owner === 'me' && { onDeleteGroup: () => void removal.deleteForAll(chat) }),
  };
}

function groupHandlers({ engine, navigation }: Account, { id }: ChatRow, people: People): Handlers {
  const live = engine.snapshot();
  return {
    onOpenPerson: (userId) => navigation.showProfile({ kind: 'person', userId, chatId: id }),
    members: {
      ...people,
      add: (userId) => live.addMembers(id, [userId]),
    },
  };
}

function encryptionHandlers(account: Account, { id, memberIds }: ChatRow): EncryptionHandlers {
  const { engine, e2ee, notices, signal } = account;
  // `available` is read once, while this object is built. It follows the key manager only if the
  // handlers are built again when the `e2ee` store changes.
  return {
    available: e2ee.get() !== undefined,
    enable: () => engine.snapshot().enableE2EE(id),
    // The notice goes only after the keys were accepted. If `acceptKeys` rejects, the notice stays
    // and the error reaches the caller.
    async accept(changed) {
      await engine.snapshot().acceptKeys(changed);
      // A dismissed notice would hide the next key change, and why sending fails after it.
      notices.change((now) => removeE2eeNotice(now, id));
    },
    async safety(userId = memberIds[0]) {
      // The keys are read at the time of the call, not taken from `available`. Without keys or a
      // user id the answer is a state to display, not an error.
      const keys = e2ee.get();
      return keys && userId ? keys.safety(userId, signal) : { state: 'unavailable' };
    },
  };
}
