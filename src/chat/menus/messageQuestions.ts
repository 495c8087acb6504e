/** The confirmations before a message is deleted, and the alert about one that was not sent. */
import type { AlertButton } from 'react-native';
import { abilitiesIn } from '#/chat/abilities';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';

const DESTRUCTIVE = { destructive: true };

/**
 * The title doubles as the label of the confirming button. Declining leaves the message untouched.
 */
export async function askDiscard({ onDiscard }: ChatScreenProps, message: MessageRow) {
  const title = t('mob.chat.discard');
  const isConfirmed = await confirmAsk(title, t('shared.delete.unsentMessage'), title, DESTRUCTIVE);
  if (isConfirmed) onDiscard(message.id);
}

/**
 * Only the body depends on the chat: a `deviceOnly` chat has its own wording. The title, the
 * button and the handler are the same for both.
 */
export async function askDeleteHere({ chat, onDeleteHere }: ChatScreenProps, message: MessageRow) {
  const body = chat.deviceOnly
    ? t('mob.chat.deleteDeviceConfirmBody')
    : t('shared.delete.messageDevice');
  const isConfirmed = await confirmAsk(
    t('mob.chat.deleteDeviceConfirmTitle'),
    body,
    t('mob.chat.deleteDevice'),
    DESTRUCTIVE,
  );
  if (isConfirmed) onDeleteHere(message.id);
}

/**
 * The handler gets the id alone and runs only after a yes, as in the two questions above.
 */
export async function askDeleteForEveryone(props: ChatScreenProps, message: MessageRow) {
  const isConfirmed = await confirmAsk(
    t('mob.chat.deleteConfirmTitle'),
    t('mob.chat.deleteConfirmBody'),
    t('mob.chat.deleteEveryone'),
    DESTRUCTIVE,
  );
  if (isConfirmed) props.onDeleteForEveryone(message.id);
}

/**
 * Offers what the chat allows for a message that failed. With both abilities, an ordinary failure
 * gets Close, Discard and Retry in that order; a rejected message gets Close and Discard, plus a
 * text that says it was rejected.
 */
export function showSendFailure(props: ChatScreenProps, message: MessageRow): void {
  const can = abilitiesIn(props.chat);
  const buttons: AlertButton[] = [{ text: t('mob.chat.failedClose'), style: 'cancel' }];
  if (can.delete) {
    buttons.push({
      text: t('mob.chat.discard'),
      style: 'destructive',
      // Opens the discard question as a second step, so this button alone deletes nothing.
      onPress: () => void askDiscard(props, message),
    });
  }
  if (can.retry && !message.rejected) {
    buttons.push({ text: t('mob.chat.retry'), onPress: () => props.onRetry(message) });
  }
  // Without a rejection there is no body and the title stands alone.
  const body = message.rejected ? t('mob.bubble.rejectedLabel') : undefined;
  Alert.alert(t('mob.chat.failedTitle'), body, buttons, { cancelable: true });
}
