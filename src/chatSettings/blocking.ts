/** Blocks or unblocks the person of a direct chat. Only blocking asks for confirmation. */

import type { ChatRow } from '#/model/records';
import { alertBlockFailed, confirmBlock } from '#/people/blockDialogs';
import type { ChatSettingsHandlers } from './types';

interface BlockInputs {
  chat: ChatRow;
  settings?: Pick<ChatSettingsHandlers, 'onBlock'>;
}

export async function setBlocked({ settings }: BlockInputs, blocked: boolean): Promise<void> {
  try {
    await settings?.onBlock?.(blocked);
  } catch (error) {
    alertBlockFailed(error);
  }
}

export async function toggleBlock(inputs: BlockInputs): Promise<void> {
  const { blocked, name } = inputs.chat;
  if (blocked || (await confirmBlock(name))) await setBlocked(inputs, !blocked);
}
