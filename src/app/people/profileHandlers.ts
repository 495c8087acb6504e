/** What the profile sheet's controls do. Those that lead elsewhere close all profiles first. */
import type { Account } from '#/app/account/account';
import type { ProfileInputs } from '#/app/feature';
import type { ChatId, UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { ProfileHandlers } from '#/people/profile/types';
import { toast } from '#/ui/overlays/toast';
import { accountPeople } from './accountPeople';

/** The next sheet waits until the profile sheet has gone. */
const CLOSING_MS = 350;

/**
 * The engine's operations are read once, when the handlers are made, and not again at each press.
 */
export function profileHandlers(account: Account, inputs: ProfileInputs): ProfileHandlers {
  const { chats, engine, navigation, signal } = account;
  const { directChatWith } = accountPeople.of(account);
  const { setMuted, setBlocked } = engine.snapshot();
  const { onCall, onReport, onSpaces } = inputs;

  const afterClosing =
    <Target>(step: (target: Target) => void) =>
    (target: Target) => {
      navigation.closeProfiles();
      // By then the account may have ended. The signal is therefore checked when the timer fires,
      // and an aborted one skips the step.
      setTimeout(() => signal.aborted || step(target), CLOSING_MS);
    };

  /** Undefined if the user has closed the profile before the chat was there. */
  async function chatForProfile(userId: UserId): Promise<ChatId | undefined> {
    // The topmost profile, compared by identity after the wait. If another profile was pushed over
    // it or it was closed, the two differ and the chat id is dropped.
    const shown = () => navigation.state.get().profiles.at(-1);
    const profile = shown();
    const chatId = await directChatWith(userId);
    return shown() === profile ? chatId : undefined;
  }

  // Waits for the chat, checks that its row is listed, closes the profiles and then starts the
  // call. An undefined id means that the user has moved on, so it ends quietly; a missing row is
  // an error for the caller.
  async function call(userId: UserId, mode: 'voice' | 'video') {
    const chatId = await chatForProfile(userId);
    if (!chatId) return;
    if (!chats.get().some(({ id }) => id === chatId)) throw new Error('chat_not_ready');
    navigation.closeProfiles();
    if (!signal.aborted) onCall?.(chatId, mode);
  }

  return {
    onOpenPerson: (userId, chatId) => navigation.pushProfile({ kind: 'person', userId, chatId }),
    onZoom: navigation.zoom,
    async onMessage(userId) {
      const chatId = await chatForProfile(userId);
      if (chatId) navigation.open(chatId);
    },
    onCall: onCall && call,
    // Having a direct chat with the person is what adds them here. The toast comes after that has
    // worked, and not for an account that has ended meanwhile.
    async onAddContact(userId, name) {
      await directChatWith(userId);
      if (!signal.aborted) toast(t('mob.profile.addedToast', { name }));
    },
    onMute: setMuted,
    onBlock: (userId, chatId, block) => setBlocked(chatId ?? '', userId, block),
    onReport: onReport && afterClosing(onReport),
    onSettings: afterClosing((chatId: ChatId) => navigation.openSettings(chatId)),
    onMembers: afterClosing((chatId: ChatId) => navigation.openSettings(chatId, 'members')),
    onSpaces: onSpaces && afterClosing(onSpaces),
  };
}
