/**
 * The ways to be rid of a chat: hiding, leaving and deleting it. What can't be undone is asked for
 * first, and a chat closes only if it is still the open one when the server has agreed.
 */
import { t } from '#/i18n/t';
import { leavingEndsChannel } from '#/model/chats/channels';
import type { ChatRow } from '#/model/records';
import { confirmAsk } from '#/ui/overlays/dialogs';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { sayFailed } from './failures';
import type { Shell } from './shell';

const DESTRUCTIVE = { destructive: true };

/**
 * The dialogs and the server calls live here; navigation.leave wraps the call for hiding, leaving
 * and deleting. Failures end in a message, so the menu actions can start these functions without
 * awaiting them.
 */
export function createChatRemoval({ navigation, engine }: Shell) {
  const live = engine.snapshot();

  // Asks nothing first, unlike the other three.
  async function hide({ id }: ChatRow) {
    await navigation
      .leave(id, () => live.hideChat(id))
      .catch((error) => sayFailed(error, t('shared.rowMenu.hideFailed')));
  }

  async function leave(chat: ChatRow) {
    const { id, name, type } = chat;
    const title = t(type === 'channel' ? 'web.chat.leaveChannel' : 'shared.rowMenu.leaveGroup');
    const question =
      type === 'channel' ? 'shared.channel.leaveConfirm' : 'shared.rowMenu.leaveConfirm';
    // When leaving would end the channel, the question warns of the deletion instead of naming the
    // chat.
    const body = leavingEndsChannel(chat)
      ? t('shared.channel.deleteOnLeave')
      : t(question, { name });
    // The title serves as the label of the confirming button too, so the button says what it does.
    if (!(await confirmAsk(title, body, title, DESTRUCTIVE))) return;
    await navigation.leave(id, () => live.leave(id)).catch(sayFailed);
  }

  // Channels and groups have their own title, question and failure text, but share the label of
  // the confirming button.
  async function deleteForAll({ id, name, type }: ChatRow) {
    const texts = type === 'channel' ? 'shared.channel' : 'shared.group';
    const body = t(`${texts}.deleteConfirm`, { name });
    const ok = t('shared.group.deleteOk');
    if (!(await confirmAsk(t(`${texts}.deleteTitle`), body, ok, DESTRUCTIVE))) return;
    await navigation
      .leave(id, () => live.deleteGroup(id))
      .catch((error) => sayFailed(error, t(`${texts}.deleteFailed`)));
  }

  /** A group that the user is no longer in, kept here until now. */
  async function forget({ id }: ChatRow) {
    const body = t('mob.removed.deleteBody');
    const ok = t('mob.removed.deleteOk');
    if (!(await confirmAsk(t('mob.removed.deleteTitle'), body, ok, DESTRUCTIVE))) return;
    // Its screen goes before its data does.
    navigation.closeIfOpen(id);
    // If this fails, the user is told, but the screen that was closed before stays closed.
    await live.forgetRemoved(id).catch(sayFailed);
  }

  // The look is spread last and can override the defaults: hiding sets `danger` to false, the
  // others keep it true.
  const action = (label: string, onPress: () => void, look: Partial<SheetAction>): SheetAction => ({
    label: t(label),
    onPress,
    group: 1,
    danger: true,
    ...look,
  });

  return {
    leave,
    forget,
    forgetAction: (chat: ChatRow) =>
      action('mob.removed.delete', () => void forget(chat), { icon: 'trash' }),
    // A private chat can just be hidden. Groups and channels can be left, and their owner gets a
    // second action that deletes them for everybody. For example, a channel with owner 'me' gives
    // two actions, and one owned by somebody else gives one. Forgetting a removed group is not
    // among them; it has its own forgetAction.
    actionsFor(chat: ChatRow): SheetAction[] {
      if (chat.type === 'private') {
        const look = { icon: 'eyeOff', danger: false } as const;
        return [action('shared.rowMenu.hide', () => void hide(chat), look)];
      }
      const isChannel = chat.type === 'channel';
      const leaving = isChannel ? 'web.chat.leaveChannel' : 'shared.rowMenu.leaveGroup';
      const deleting = isChannel ? 'shared.channel.deleteBtn' : 'shared.group.deleteBtn';
      return [
        action(leaving, () => void leave(chat), { icon: 'logout' }),
        ...(chat.owner === 'me'
          ? [action(deleting, () => void deleteForAll(chat), { icon: 'trash' })]
          : []),
      ];
    },
  };
}
