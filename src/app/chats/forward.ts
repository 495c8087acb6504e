/** Sends a copy of a message to another chat. Its file is uploaded again, so the copy outlives the original. */

import type { ChatId } from '#/base/ids';
import type { Store } from '#/base/store';
import type { ChatOperations } from '#/engine/liveChats.types';
import { t } from '#/i18n/t';
import { outgoingFile } from '#/media/attach/outgoingFile';
import { type CopySource, localCopy } from '#/media/files/localCopy';
import { forwardPlan, forwardType } from '#/model/messages/forwarding';
import type { ChatRow, MessageRow } from '#/model/records';
import { sendInDemo } from './demoMessages';

export interface ForwardOptions {
  chats: Store<ChatRow[]>;
  operations: Pick<ChatOperations, 'send' | 'sendFile'>;
  media: CopySource;
}

/**
 * Resolves when the copy is on its way. Fails with "text_only" when the target takes no files, and
 * with "refused" when the engine refused the file and has told the user why.
 */
export async function forwardMessage(
  { chats, operations, media }: ForwardOptions,
  message: MessageRow,
  chatId: ChatId,
): Promise<void> {
  const plan = forwardPlan(message);
  if (!plan) return;
  const isLive = chats.get().find(({ id }) => id === chatId)?.live;
  if (plan.kind === 'text') {
    // The engine sends in the order of these calls and goes on after a restart.
    if (isLive) void operations.send(chatId, plan.text, undefined, { forwarded: true });
    else sendInDemo(chats, chatId, plan.text, { forwarded: true });
    return;
  }
  if (!isLive) throw new Error('text_only');
  const name = plan.name || t('mob.chat.fileFallback');
  const { uri } = await localCopy(plan.mediaId, name, undefined, media);
  const type = forwardType(name);
  const file = outgoingFile({ uri, name, type, hasPreview: type.startsWith('image/') });
  const isAccepted = operations.sendFile(chatId, file, plan.caption, { forwarded: true });
  if (!isAccepted) throw new Error('refused');
}
