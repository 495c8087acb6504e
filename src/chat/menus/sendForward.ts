/**
 * Forwards messages to one chat, one after the other, so that they arrive in their order. Resolves to
 * the ids of those that failed and can be tried again.
 */

import { isAbortError } from '#/base/errors';
import type { MessageId } from '#/base/ids';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { isProtected } from '#/model/chats/protection';
import { forwardPlan } from '#/model/messages/forwarding';
import type { ChatRow } from '#/model/records';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';

export async function sendForward(
  { chat, onForward }: Pick<ChatScreenProps, 'chat' | 'onForward'>,
  messageIds: readonly MessageId[],
  target: ChatRow,
): Promise<string[]> {
  const fail = (key: TextKey) => Alert.alert(t('mob.rowMenu.failedTitle'), t(key));
  if (isProtected(chat)) {
    fail('shared.protect.forwardRefused');
    return [];
  }
  // A message may have been deleted or edited while the user was choosing the target.
  const messages = chat.messages.filter((m) => messageIds.includes(m.id) && forwardPlan(m));
  if (messages.length === 0) {
    toast(t('mob.chat.cannotForward'));
    return [];
  }
  let done = 0;
  try {
    for (; done < messages.length; done += 1) await onForward(messages[done]!, target.id);
  } catch (error) {
    const reason = error instanceof Error ? error.message : undefined;
    if (reason === 'text_only') fail('web.misc.forwardTextOnly');
    else if (reason !== 'refused' && !isAbortError(error)) fail('mob.chat.forwardFailed');
    return messages.slice(done).map(({ id }) => id);
  }
  const { name } = target;
  const n = messages.length;
  toast(n > 1 ? t('mob.chat.forwardedManyTo', { n, name }) : t('web.misc.forwardedTo', { name }));
  return [];
}
