/**
 * Hiding, leaving and deleting a chat. Steps that can't be undone are confirmed first, and the chat
 * closes only if it is still the open one when the server has answered.
 */

import type { Account } from '#/app/account/account';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { leavingEndsChannel } from '#/model/chats/channels';
import type { ChatRow } from '#/model/records';
import { confirmAsk } from '#/ui/overlays/dialogs';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { alertFailed } from './failures';

const DESTRUCTIVE = { destructive: true };

export function createChatRemoval({ navigation, engine, events }: Account) {
  const live = engine.snapshot();

  // Asks nothing first, unlike the other three. The menu below offers it for private chats only.
  async function hide({ id }: ChatRow) {
    await navigation
      .leave(id, () => live.hideChat(id))
      .catch((error) => alertFailed(error, t('shared.rowMenu.hideFailed')));
  }

  async function leave(chat: ChatRow) {
    const { id, name, type } = chat;
    const title = t(type === 'channel' ? 'web.chat.leaveChannel' : 'shared.rowMenu.leaveGroup');
    const question =
      type === 'channel' ? 'shared.channel.leaveConfirm' : 'shared.rowMenu.leaveConfirm';
    // The warning that the channel ends takes the place of the usual question. Title and button
    // keep the wording for leaving in both cases.
    const body = leavingEndsChannel(chat)
      ? t('shared.channel.deleteOnLeave')
      : t(question, { name });
    if (!(await confirmAsk(title, body, title, DESTRUCTIVE))) return;
    // Here `alertFailed` gets the error alone, so it works out the text from the error itself.
    // Hiding and deleting pass a text of their own.
    await navigation.leave(id, () => live.leave(id)).catch(alertFailed);
  }

  /** True when the chat was deleted. */
  async function deleteForAll({ id, name, type }: ChatRow): Promise<boolean> {
    // Serves as the first part of the keys for title, question and failure. The label of the
    // button is shared by groups and channels.
    const texts = type === 'channel' ? 'shared.channel' : 'shared.group';
    const body = t(`${texts}.deleteConfirm`, { name });
    const ok = t('shared.group.deleteOk');
    if (!(await confirmAsk(t(`${texts}.deleteTitle`), body, ok, DESTRUCTIVE))) return false;
    try {
      await navigation.leave(id, () => live.deleteGroup(id));
      // A failed deletion jumps to the catch, so listeners hear of an emptied chat only once the
      // server call has succeeded.
      events.chatEmptied.notify(id);
      return true;
    } catch (error) {
      alertFailed(error, t(`${texts}.deleteFailed`));
      return false;
    }
  }

  /** Deletes a group that the user was removed from. */
  async function forget({ id }: ChatRow) {
    const body = t('mob.removed.deleteBody');
    const ok = t('mob.removed.deleteOk');
    if (!(await confirmAsk(t('mob.removed.deleteTitle'), body, ok, DESTRUCTIVE))) return;
    // Close the screen before its data is deleted.
    navigation.closeIfOpen(id);
    // As the second argument of `then`, the alert covers a failure of `forgetRemoved` only, not an
    // error thrown by a listener of `chatEmptied`. After a failure the screen stays closed.
    await live.forgetRemoved(id).then(() => events.chatEmptied.notify(id), alertFailed);
  }

  // `look` is spread last so that an entry can override the defaults: hiding passes `danger:
  // false`, and the others stay marked as dangerous.
  const action = (
    label: TextKey,
    onPress: () => void,
    look: Partial<SheetAction>,
  ): SheetAction => ({
    label: t(label),
    onPress,
    group: 1,
    danger: true,
    ...look,
  });

  return {
    leave,
    deleteForAll,
    forget,
    // Kept apart because `actionsFor` doesn't look at `removed`. The caller has to choose between
    // the two.
    forgetAction: (chat: ChatRow) =>
      action('mob.removed.delete', () => void forget(chat), { icon: 'trash' }),
    actionsFor(chat: ChatRow): SheetAction[] {
      if (chat.type === 'private') {
        const look = { icon: 'eyeOff', danger: false } as const;
        return [action('shared.rowMenu.hide', () => void hide(chat), look)];
      }
      const isChannel = chat.type === 'channel';
      const leaving = isChannel ? 'web.chat.leaveChannel' : 'shared.rowMenu.leaveGroup';
      const deleting = isChannel ? 'shared.channel.deleteBtn' : 'shared.group.deleteBtn';
      // The user's own channel gets two entries, leaving and then deleting for everyone; a group
      // or channel of someone else gets leaving alone.
      return [
        action(leaving, () => void leave(chat), { icon: 'logout' }),
        ...(chat.owner === 'me'
          ? [action(deleting, () => void deleteForAll(chat), { icon: 'trash' })]
          : []),
      ];
    },
  };
}
