/** The actions of a conversation's menu, in display order. */

import { Keyboard } from 'react-native';
import { isAbortError } from '#/base/errors';
import { abilitiesIn } from '#/chat/abilities';
import type { ChatView } from '#/chat/chatView';
import { profileTarget } from '#/chat/header/profileTarget';
import { restoreFocus } from '#/chat/restoreFocus';
import { SHEET_CLOSED_MS } from '#/chat/sheets/chatSheet';
import type { ChatScreenProps } from '#/chat/types';
import { toggleBlock } from '#/chatSettings/blocking';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { reportPerson } from '#/model/marks/reports';
import type { ChatRow } from '#/model/records';
import type { IconName } from '#/ui/controls/Icon';
import { Alert } from '#/ui/overlays/dialogs';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';

/**
 * A type that is not listed, such as a channel, falls back to `shared.rowMenu.info` in
 * `chatMenuActions`.
 */
const PROFILE_LABEL: Readonly<Partial<Record<ChatRow['type'], TextKey>>> = {
  private: 'mob.profile.view',
  group: 'mob.group.menu.info',
};

/**
 * Failures end here in an alert, or silently for an abort, because the menu entry starts this
 * without waiting for it.
 */
async function setMuted(inputs: ChatScreenProps, muted: boolean) {
  try {
    await inputs.settings?.onMute(muted);
  } catch (error) {
    if (!isAbortError(error)) Alert.alert(t('mob.sheet.failedSave'), saveFailedText(error));
  }
}

/** The step runs when the menu has closed. */
const action = (
  group: number,
  icon: IconName,
  label: TextKey,
  step: () => void,
  danger = false,
): SheetAction => ({ group, icon, label: t(label), onPress: () => afterSheet(step), danger });

/**
 * Builds the entries from one reading of the view's props. Labels and steps share that reading, so
 * an entry that says "Unmute" also sends false, even if the chat changes while the menu is open.
 * Call it again to get entries for the new state. The search entry waits `SHEET_CLOSED_MS` on top
 * of the delay that `action` adds.
 */
export function chatMenuActions(view: ChatView): SheetAction[] {
  const inputs = view.props();
  const { chat, settings } = inputs;
  const can = abilitiesIn(chat);
  const person = reportPerson(chat);
  const target = profileTarget(chat);
  // Holds the handler itself, false for a chat that isn't private, or undefined without a handler.
  // It is only tested for truth below.
  const canBlock = chat.type === 'private' && settings?.onBlock;
  // The array order is the display order, and the first argument of `action` is the group. An
  // entry that doesn't apply leaves false or undefined in its place. After `toggleBlock` the focus
  // is restored whether the user confirmed or declined, since both resolve.
  const offers = [
    target &&
      action(0, 'info', PROFILE_LABEL[chat.type] ?? 'shared.rowMenu.info', () => {
        Keyboard.dismiss();
        inputs.onProfile(target);
      }),
    action(0, 'search', 'mob.chat.search', () => setTimeout(view.search.open, SHEET_CLOSED_MS)),
    action(0, 'image', 'shared.gallery.title', () => view.openSheet({ kind: 'gallery' })),
    can.openSpaces && action(0, 'grid', 'mob.group.menu.spaces', inputs.onSpaces),
    settings &&
      action(
        1,
        chat.muted ? 'bell' : 'bellOff',
        chat.muted ? 'mob.profile.unmute' : 'mob.profile.mute',
        () => void setMuted(inputs, !chat.muted),
      ),
    settings &&
      action(1, 'gear', 'mob.group.menu.settings', () => view.openSheet({ kind: 'settings' })),
    canBlock &&
      action(
        2,
        'block',
        chat.blocked ? 'shared.block.undo' : 'shared.block.action',
        () => void toggleBlock(inputs).then(() => restoreFocus()),
        !chat.blocked,
      ),
    person && action(2, 'alert', 'shared.report.action', () => inputs.onReport(person), true),
    can.leave && action(2, 'logout', 'shared.rowMenu.leaveGroup', inputs.onLeave, true),
  ];
  // Both values have to go: a failed `&&` leaves false from a comparison and undefined from a
  // missing target, person or handler.
  return offers.filter((offer) => offer !== undefined && offer !== false);
}
